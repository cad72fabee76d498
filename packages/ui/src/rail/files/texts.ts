export const FILES_COPY = {
  changed: (n: number) => (n === 0 ? '바뀐 파일 · 아직 없어요' : `바뀐 파일 · ${n}개`),
  open: '열기',
  showInFolder: '폴더에서 보기',
} as const
