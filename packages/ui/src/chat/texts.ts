/**
 * Holds the Korean wording of the chat, with functions for the texts that contain a count, a title
 * or a sender.
 */
export const CHAT_COPY = {
  assistant: '타모',
  thisPc: '이 PC',

  composerLabel: '메시지 입력',
  sending: '보내는 중…',
  send: '보내기',
  stop: '멈추기',
  transcript: '대화 내용',
  newAnswer: '새 답 ↓',
  removed: '지워진 대화라 보낼 수 없어요 · 쓰던 말은 떠나기 전에 복사해 두세요',
  turnFailed: '이 일은 끝까지 하지 못했어요',
  progress: '진행 상태',

  busyChip: '진행 1',
  approvalsChip: (n: number) => `승인 필요 ${n}`,
  closePanel: (title: string) => `${title} 패널 닫기`,

  checkCard: (title: string) => `먼저 챙겨 드려요 · ${title}`,
  briefing: '아침 브리핑',
  // The particle 에게서 has the same form after vowels and consonants, so `withParticle` is not
  // needed.
  messageFrom: (sender: string) => `${sender}에게서 메시지가 왔어요`,

  atInAssistant: '@로 다른 컴퓨터를 부르는 건 프로젝트 대화에서 돼요 — 타모에서는 안 돼요',
  atNotHere:
    '이 대화에서는 @로 다른 컴퓨터를 부를 수 없어요(스레드나 앱 도구가 없는 AI의 대화) — 프로젝트의 다른 대화에서 불러 주세요',
  atNoComputers: '부를 수 있는 다른 컴퓨터를 찾지 못했어요 — 네트워크 화면에서 팀 연결을 확인해 주세요',

  notice: '알림',
  noticeSwitch: '계정 전환',
  noticeAllLimited: '모든 계정 한도',
  noticeQuiet: '오래 조용함',
} as const
