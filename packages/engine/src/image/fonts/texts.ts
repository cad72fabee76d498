/**
 * Messages about fonts; missingEmoji names a repeated emoji once, in order of first appearance.
 */
export const FONT_COPY = {
  unreadable: '글꼴 파일을 읽을 수 없어요',
  noSystemFont: '이 PC에서 한글 글꼴을 찾지 못했어요 · font에 대화 폴더 안의 .ttf/.otf 파일을 주세요',
  missingEmoji: (emoji: readonly string[]) =>
    `이 PC의 글꼴로 그릴 수 없는 이모지는 빼고 그려요: ${[...new Set(emoji)].join(' ')}`,
}
