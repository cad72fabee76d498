export const FILES_COPY = {
  changed: (n: number) => (n === 0 ? '바뀐 파일 · 아직 없어요' : `바뀐 파일 · ${n}개`),
  open: '열기',
  showInFolder: '폴더에서 보기',
  fileBack: '바뀐 파일로',
  fileOpenOs: '기본 앱으로 열기',
  fileLoading: '읽는 중…',
} as const
