export const TERMINAL_TAB_COPY = {
  tabs: '터미널 탭',
  tab: (n: number) => `터미널 ${n}`,
  closeTab: (n: number) => `터미널 ${n} 닫기`,
  add: '새 터미널',
  input: '터미널 입력 · Ctrl+Tab으로 나가기',
  restart: '새로 시작',
  restartHint: '이 대화의 셸을 끝내고 새로 열어요',
  exited: '셸이 끝났어요',
  grip: '⠿',
  drag: '입력창으로 끌기',
  dragHint: '고른 글을 입력창으로 끌어다 놓으면 코드 블록으로 들어가요',
} as const
