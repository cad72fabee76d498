/** The shared texts of the conversation screen. */
export const chatTexts = {
  composerPlaceholder: '타모에게 시킬 일을 적어요',
  replyHere: '이 세션에서 답장하기…',
  steerHint: '일하는 중에 보낸 말은 AI가 다음 단계에서 바로 읽어요 · Esc: 멈추고 아직 안 읽은 말 고치기',

  modCommands: '모드 명령',
  skillMenu: '스킬',
  projectMenu: '프로젝트',
  computerMenu: '컴퓨터',
  computerMine: '내 컴퓨터',
  computerTakes: '여기서 일을 시작할 수 있어요',
  computerOld: '앱을 업데이트해야 받아요',
  computerOff: '꺼져 있어요',
  dispatchNote: '지시함',

  starting: '준비 중',
  running: '일하는 중',
  held: '앞 일을 하는 중이에요',
  waitingSlot: '다른 대화들이 AI를 쓰고 있어 PC에 여유가 날 때까지 기다려요',
  queued: '대기 중 · AI가 다음 단계에서 읽어요',
  queuedForLater: '대기 중 · 앞 일이 끝나면 AI가 읽어요',

  zunNew: '새 대화',
  zunEarlier: '지난 대화 보기',
  zunNewHint: '지난 대화는 접어 두고 타모와 처음부터 다시 이야기해요',
  zunNewBusy: '타모가 하던 일을 마치면 새 대화를 열 수 있어요',
  zunNewOld: 'PC 앱이 옛 버전이라 새 대화를 열 수 없어요 · PC의 pelmoria를 업데이트해 주세요',

  turnMarks: '내가 보낸 메시지로 가기',
  turnMark: '보낸 메시지',
  // Zero has no wording of its own here and reads `작업 0개`, so a caller that wants nothing shown
  // for no steps must leave the text out.
  steps: (n: number) => `작업 ${n}개`,

  approve: '올리기',
  approveFill: '채우기',
  approveNewPassword: '만들어 채우기',
  approveRun: '실행',
  approveFolder: '허용',
  edit: '고쳐서 올리기',
  editConfirm: '고친 대로 올리기',
  decline: '거절',
  always: '항상 허용',
  // The rule is the beginning of a command, quoted so that its end is clear. Both forms of the
  // particle are spelled out as `(으)로`, so the sentence fits a rule with any ending: `git push`
  // gives `'git push'(으)로 시작하는 명령은…`.
  alwaysHint: (rule: string) =>
    `'${rule}'(으)로 시작하는 명령은 이 PC에서 다시 묻지 않아요 · 설정에서 되돌릴 수 있어요`,
  alwaysAtPc: '항상 허용은 PC에서 켜요',
  lateCard: 'AI는 답을 기다리지 않고 다른 일로 넘어갔어요 · 허용하면 이 일만 그때 한 번 해요',
  approvalBody: '실행할 내용',
  approvalBodyCheck: '바뀌는 내용',
  mailNote: '새 메일 먼저 읽기',

  vaultRequestSave: '보관함에 저장',
  // Names the site because the person has to judge it before saving. The particle `에서` has one
  // form after any word, so the name needs no `withParticle`.
  vaultRequestFilled: (site: string) =>
    `${site}에서 채웠어요 (AI는 못 봐요) — 맞는 사이트인지 보고 저장하거나 다시 넣어요`,
  vaultRequestHint: 'AI에게는 값이 보이지 않아요. 저장한 값은 다시 보이지 않아요',
  vaultRequestAtPc: '값은 PC 앱의 대화 화면에서 넣어요 — 여기서는 거절만 할 수 있어요',
} as const
