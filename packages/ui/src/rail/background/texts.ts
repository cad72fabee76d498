export const BACKGROUND_COPY = {
  empty: '이 대화에서 띄운 하위 작업이 아직 없어요',
  running: '진행 중',
  done: (n: number) => `완료 ${n}`,
  failed: '실패',
  subagents: '하위 에이전트',
} as const
