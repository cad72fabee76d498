export const MODEL_COPY = {
  unreadable: (provider: string) => `${provider}: 답을 읽지 못했어요`,
  noImage: (provider: string) => `${provider}: 이미지 없이 답했어요`,
  perhapsFiltered: ' (안전 필터에 걸렸을 수 있어요)',
}
