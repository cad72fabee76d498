export const UNSAVED_COPY = {
  title: (file: string) => `'${file.replace(/\.(json|md)$/i, '')}'에 저장하지 못한 내용이 있어요`,
  kept: '다시 열면 쓰던 내용이 그대로 있어요',
  again: '다시 저장',
  pictures: (count: number) => `사진 ${count}장`,
  missing: (files: readonly string[]) => `붙였던 파일이 빠졌어요 — 다시 붙여 주세요: ${files.join(', ')}`,
  close: '닫기',
} as const
