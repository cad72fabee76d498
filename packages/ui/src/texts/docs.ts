/** The shared texts of the buttons that open the documents. */
export const docTexts = {
  docs: '문서',
  docsCount: (n: number) => `문서 ${n}`,
  docsFresh: '새 내용',
  docClose: '문서 닫기',
} as const
