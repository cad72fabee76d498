export const APP_COPY = {
  worksOn: (pc: string) => `${pc}에서 일해요`,
  thisProject: '이 프로젝트',
  screenFailed: '이 화면을 보여 주지 못했어요',
  screenRetry: '다시 열기',
} as const
