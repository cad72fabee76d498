const MB = (bytes: number) => Math.ceil(bytes / 1024 / 1024)

/** Why an export could not read its slides, on this PC or from another one. */
export const DECK_EXPORT_COPY = {
  none: '내보낼 슬라이드가 없어요',
  cancelled: 'HTML 내보내기를 그만뒀어요',
  tooBig: (max: number, bytes: number) =>
    `덱이 너무 커서 HTML로 내보낼 수 없어요 · 그림까지 ${MB(max)}MB까지 되는데 이 덱은 ${MB(bytes)}MB가 넘어요`,
  noPicture: (src: string) => `그림을 받지 못해 내보내지 못했어요 · ${src}`,
  failed: (reason: string) => `HTML로 내보내지 못했어요 · ${reason}`,
  notSent: 'PC가 슬라이드를 보내지 않았어요',
}
