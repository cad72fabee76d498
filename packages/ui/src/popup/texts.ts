export const POPUP_COPY = {
  label: '승인 요청',
  count: (i: number, n: number) => `승인 요청 ${i} / ${n}`,
  prev: '이전 요청',
  next: '다음 요청',
  close: '닫기 — 카드는 대화에 그대로 있어요',
  open: '대화 열기',
  failed: '답하지 못했어요. 대화에서 다시 해 주세요.',
} as const
