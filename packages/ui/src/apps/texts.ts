/**
 * Holds the Korean texts for the app cards, their setup notes and the apps screen. Entries that
 * contain an app's name are functions, and `as const` makes the others readonly literals.
 */
export const APPS_UI = {
  title: '앱',
  lead: 'pelmoria에 들어 있는 앱이에요. 쓰고 싶은 것만 설치하세요. 설치한 앱만 대화 옆 도구와 AI의 기능으로 들어가요.',
  loading: '앱 목록을 읽는 중…',
  install: '설치',
  installing: '설치하는 중…',
  installed: '설치됨',
  needs: '필요한 것',
  setup: (name: string) => `${name} 설정`,
  applies: '새로 시작하는 대화부터 적용돼요. 지금 열려 있는 대화는 다시 시작될 때까지 전과 같아요.',
  remoteOnly: '설치와 설정은 PC 앞에서 해요.',

  remove: '제거…',
  // The card uses this as both the heading and the label of its question, so the two agree. "세금"
  // gives "세금 앱을 제거할까요?".
  removeAsk: (name: string) => `${name} 앱을 제거할까요?`,
  removeKeeps:
    '이 PC의 새 대화에서 도구와 스킬이 빠지고, 대화 옆 버튼도 숨겨져요. 만든 그래프·결과 파일, 넣어 둔 키와 한도, 로컬 GPU 워커와 ffmpeg는 지우지 않아요 — 다시 설치하면 그대로 있어요.',
  removeKeepsDispatch:
    '이 PC의 중앙이 멈춰 파견 에이전트가 연결되지 않고, 사이드바의 지시함이 사라져요. 짝지은 에이전트를 끊지는 않고, 중앙 키와 기록(dispatch.key·dispatch.db)도 지우지 않아요 — 다시 설치하면 그대로 이어져요. 에이전트를 끊으려면 제거 전에 지시함에서 끊기를 누르세요.',
  removeAgree: '제거',

  sharedKeys: '모델 키는 ImagePelmoria 카드의 키 칸에서 함께 넣어요 (Google 키는 둘 다 써요).',
  taxSetup:
    '설치하면 대화 옆 도구줄에 세금 탭이 생겨요. 처음에 월 계약액과 (있으면) 퇴직 정보를 넣으면 올해와 다음 해 세금·실수령을 계산해요. 내역은 이 PC에만 저장돼요.',
  dispatchSetup:
    '설치하면 사이드바에 지시함이 생겨요. 늘 켜 두는 중앙 PC 한 대에서만 켜세요 — 파견 에이전트는 이 PC가 켜져 있고 앱이 떠 있는 동안만 지시를 받아요.',
} as const
