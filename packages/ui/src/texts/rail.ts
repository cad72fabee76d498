/** The words of the rail and its tabs. */
export const railTexts = {
  rail: '오른쪽 레일',
  railTools: '도구',
  railClose: '레일 닫기',
  // The tab's own label goes in, which tells the close buttons of several tabs apart.
  railTabClose: (tab: string) => `${tab} 닫기`,

  todos: '할 일',
  todosEmpty: 'AI가 여러 단계 일을 할 때 할 일을 여기에 적어요',
  todosLacking: '이 AI는 할 일 목록을 보내지 않아요',
  todosCount: (done: number, all: number) => `${done}/${all} 끝남`,
  todoPending: '할 일',
  todoInProgress: '하는 중',
  todoCompleted: '끝남',
  workplace: '일하는 곳',
  doingNow: '지금 하는 일',
  madeFiles: '만든 파일',
  madeFilesNone: '아직 없어요',

  files: '파일',
  // Zero gets its own wording instead of a count: 0 gives `바뀐 파일 · 아직 없어요`, 3 gives `바뀐 파일 · 3개`.
  changedFiles: (n: number) => (n === 0 ? '바뀐 파일 · 아직 없어요' : `바뀐 파일 · ${n}개`),
  fileOpen: '열기',
  fileShowInFolder: '폴더에서 보기',

  info: '정보',
  infoProject: '프로젝트',
} as const
