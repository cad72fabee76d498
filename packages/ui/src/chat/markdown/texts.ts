export const MARKDOWN_COPY = {
  table: '표',
  done: '끝남',
  run: '실행',
  runInTerminal: '터미널에서 실행',
  footnotes: '각주',
  footnoteBack: (n: number) => `본문의 각주 ${n} 자리로 돌아가기`,
} as const
