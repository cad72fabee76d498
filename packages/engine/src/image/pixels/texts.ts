export const PICTURE_COPY = {
  tooBig: '이미지가 너무 커요',
  badSize: '크기가 맞지 않아요',
  outside: (width: number, height: number) => `자르는 영역이 이미지(${width}×${height}) 밖이에요`,
  canvasTooBig: (width: number, height: number) => `만들 이미지가 너무 커요 (${width}×${height})`,
} as const
