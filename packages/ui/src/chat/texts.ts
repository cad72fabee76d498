export const CHAT_COPY = {
  assistant: '타모',
  thisPc: '이 PC',

  composerLabel: '메시지 입력',
  send: '보내기',
  stop: '멈추기',
  transcript: '대화 내용',
  turnFailed: '이 일은 끝까지 하지 못했어요',
  progress: '진행 상태',

  busyChip: '진행 1',
  approvalsChip: (n: number) => `승인 필요 ${n}`,
  closePanel: (title: string) => `${title} 패널 닫기`,

  checkCard: (title: string) => `먼저 챙겨 드려요 · ${title}`,
  briefing: '아침 브리핑',

  notice: '알림',
  noticeSwitch: '계정 전환',
  noticeAllLimited: '모든 계정 한도',
  noticeQuiet: '오래 조용함',
} as const
