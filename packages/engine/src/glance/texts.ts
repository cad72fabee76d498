/** Titles of notices where the conversation's own title is missing or not used. */
export const WAIT_PLACES = {
  assistant: '타모',
  room: '팀 방',
  thread: '스레드가 기다려요',
  other: '대화',
} as const

/** What an approval asks of the person. */
export const WAIT_TEXTS = {
  question: '질문에 답해 주세요',
  pmQuestion: 'PM이 물어봐요 — 정해 주세요',
  mailReply: '메일 답장을 보낼지 정해 주세요',
  dispatchResend: '지시를 다시 보낼지 정해 주세요',
  remoteWork: '팀원의 컴퓨터가 보낸 일을 열지 정해 주세요',
  copiedData: '이 PC에서 자동화와 PM을 이어서 돌릴지 정해 주세요',
  secretRequest: 'PC에서 비밀 보관함에 값을 넣어 주세요',
  secretUse: '비밀 보관함을 써도 될지 정해 주세요',
  room: '방 @AI가 승인을 기다려요',
  thread: (title: string) => `'${title}' — 승인이나 답이 필요해요. 그 스레드 화면에서 정해 주세요.`,
  approval: '승인이 필요해요',
} as const

export const GLASS_COPY = {
  phone: '폰에서 볼게요',
  where: '대화',
  what: '승인이 필요해요',
  quiet: '기다리는 것 없어요',
  status: (working: number, waiting: number) =>
    [working > 0 && `일하는 중 ${working}`, waiting > 0 && `기다림 ${waiting}`].filter(Boolean).join(' · '),
} as const
