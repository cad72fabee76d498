export const TODO_COPY = {
  tab: '할 일',
  empty: 'AI가 여러 단계 일을 할 때 할 일을 여기에 적어요',
  status: { pending: '할 일', in_progress: '하는 중', completed: '끝남' },
  count: (done: number, all: number) => `${done}/${all} 끝남`,
  workplace: '일하는 곳',
  doingNow: '지금 하는 일',
  madeFiles: '만든 파일',
  madeFilesNone: '아직 없어요',
} as const
