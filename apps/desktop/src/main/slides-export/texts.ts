export const SLIDES_COPY = {
  busy: '다른 덱을 내보내는 중이에요 · 끝난 뒤 다시 해 주세요',
  failed: (n: number, reason: string) => `${n}번째 슬라이드를 그리지 못했어요 · ${reason}`,
  tooSlow: '너무 오래 걸려요',
  saveTitle: '슬라이드 내보내기',
}
