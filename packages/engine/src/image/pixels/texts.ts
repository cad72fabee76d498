/**
 * Messages for people when picture work fails. The two that mention a size are functions, because
 * they quote the actual numbers.
 */
export const PICTURE_COPY = {
  tooBig: '이미지가 너무 커요',
  broken: '이미지 파일을 읽지 못했어요 · 손상됐을 수 있어요',
  noCodec: 'WebP 이미지는 아직 자르거나 크기를 바꿀 수 없어요 · PNG나 JPEG로 주세요',
  badSize: '크기가 맞지 않아요',
  outside: (width: number, height: number) => `자르는 영역이 이미지(${width}×${height}) 밖이에요`,
  canvasTooBig: (width: number, height: number) => `만들 이미지가 너무 커요 (${width}×${height})`,
  crashed: '이미지를 처리하다가 멈췄어요 · 다시 해 주세요',
  noMemory: '이 이미지를 처리하기에는 메모리가 모자라요',
} as const
