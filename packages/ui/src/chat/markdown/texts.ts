export const MARKDOWN_COPY = {
  table: '표',
  footnotes: '각주',
  footnoteBack: (n: number) => `본문의 각주 ${n} 자리로 돌아가기`,
} as const
