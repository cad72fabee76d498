export const APP_COPY = {
  worksOn: (pc: string) => `${pc}에서 일해요`,
  thisProject: '이 프로젝트',
  list: '대화 목록',
  phoneTabs: '아래 탭',
  listTab: '대화',
  tabAsks: (tab: string) => `${tab} · 승인을 기다려요`,
  screenFailed: '이 화면을 보여 주지 못했어요',
  screenRetry: '다시 열기',
} as const
