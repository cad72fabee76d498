/** The words of the window's frame. */
export const appTexts = {
  assistant: '타모',
  thisPc: '이 PC',
  worksOn: (pc: string) => `${pc}에서 일해요`,
  projectPlaceholder: (name: string) => `${name}에서 할 일을 적어요`,
  thisProject: '이 프로젝트',

  screenFailed: '이 화면을 보여 주지 못했어요',
  screenRetry: '다시 열기',

  notConnected: 'pelmoria 앱과 연결되지 않은 창이에요',
  notConnectedRunning: 'pelmoria가 켜져 있으면 알림 영역의 pelmoria 아이콘을 눌러 주세요.',
  notConnectedStopped: '꺼져 있으면 pelmoria를 받은 폴더의 터미널에서 이 명령을 실행해 주세요.',
  notConnectedClose: '새 창이 열리면 이 창은 닫아도 돼요.',
} as const
