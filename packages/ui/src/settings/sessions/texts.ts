/**
 * Holds the Korean texts of the card on long conversations. The 300,000 tokens and 3 days are
 * written into the strings, so they don't follow a change of those limits elsewhere.
 */
export const SESSIONS_UI = {
  title: '긴 대화',
  lead: '대화가 길어지거나 오래 손대지 않았을 때 앱이 알아서 하는 일이에요. 어느 쪽이든 대화를 지우지 않아요.',
  handoff: '길어진 대화는 자동으로 새 대화로 이어 가기',
  handoffNote:
    '문맥이 약 30만 토큰을 넘으면 AI가 같은 대화에서 인계 메모를 쓰고, 메모를 가진 새 대화를 열어요. 내가 새 대화에서 처음 보내는 말과 함께 AI가 메모를 읽어요. 꺼도 입력창 옆 칩의 버튼으로 직접 이어 갈 수 있어요.',
  hide: '3일 넘게 손대지 않은 대화는 목록에서 숨기기',
  hideNote:
    '프로젝트 목록에서 "보관한 대화"로 모아 둬요. 열어서 말을 걸면 바로 돌아오고, 지도의 보관함에서도 꺼낼 수 있어요.',
  // Takes the number of days from the stored settings.
  records: (days: number) =>
    `Claude Code는 AI가 쓴 대화 기록을 안 쓴 지 ${days}일이 지나면 스스로 지워요. 지워진 대화를 열면 앱에 남은 마지막 질문과 답으로 새로 시작해요.`,
  recordsHow:
    '기간은 Claude Code 설정(~/.claude/settings.json의 cleanupPeriodDays)에서 바꿔요 · 이 앱은 그 파일을 고치지 않아요.',
  failed: '바꾸지 못했어요',
} as const
