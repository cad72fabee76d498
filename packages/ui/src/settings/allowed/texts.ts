/**
 * Holds the Korean wording for the approval settings. The keys of modes are the approval modes
 * themselves, since the choice looks up its label and hint by mode.
 */
export const ALLOWED_COPY = {
  section: '승인',
  modes: {
    all: {
      label: '모두 허용',
      hint: 'AI가 아무것도 묻지 않고 바로 해요 — Claude Code의 권한 무시와 같아요.',
    },
    auto: {
      label: '자동 승인',
      hint: '되돌리기 어렵거나 밖으로 나가는 일만 물어봐요 — 폴더째 지우기, sudo, 강제 push, 배포·공개, 메일·메시지 보내기, 브라우저에서 누르기, 열쇠 폴더에 쓰기.',
    },
    ask: { label: '하나하나 묻기', hint: '읽기·빌드·테스트 말고는 매번 물어봐요.' },
  },
  managers: '프로젝트 PM',
  managersAsk: '지켜보는 사람 없이 일할 때가 많아서, 아직은 자동 승인처럼 물어봐요.',
  managersFollow: '위에서 고른 대로 해요.',
  allowManagers: 'PM도 모두 허용',
  room: '팀 방의 @AI는 어느 모드든 언제나 물어봐요 — 다른 사람이 시킨 일이라서요.',
  title: '항상 허용한 명령',
  lead: '승인 카드에서 항상 허용을 누른 명령이에요. 이렇게 시작하는 명령은 이 PC에서 다시 묻지 않아요. 팀 방의 @AI는 늘 물어봐요.',
  empty: '아직 없어요 · 읽기·빌드·테스트 같은 명령은 원래 묻지 않아요',
  forget: '해제',
  // Names the rule, so that a screen reader can tell the otherwise equal buttons apart.
  remove: (rule: string) => `${rule} 허용 해제`,
} as const
