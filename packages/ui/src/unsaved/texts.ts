export const UNSAVED_COPY = {
  title: (file: string) => `'${file.replace(/\.(json|md)$/i, '')}'에 저장하지 못한 내용이 있어요`,
  kept: '다시 열면 쓰던 내용이 그대로 있어요',
  again: '다시 저장',
  close: '닫기',
} as const
