export const SIDE_TAB_COPY = {
  hint: '작업 중에도 물어볼 수 있어요 · 본 대화에는 남지 않아요',
  placeholder: '이 대화에 대해 잠깐 물어보기',
  ask: '물어보기',
  answering: '답하는 중…',
  list: '곁질문과 답',
  empty: '대화 내용을 바탕으로 한 번에 답해요. 파일을 읽거나 명령을 돌리지는 않아요.',
  notReady: '아직 물어볼 대화 내용이 없어요 — 대화를 시작하면 물어볼 수 있어요',
  oldPc: 'PC 앱을 업데이트하면 쓸 수 있어요',
} as const
