export const UI_CARD_COPY = {
  label: (title: string) => `AI가 만든 화면: ${title}`,
  note: 'AI가 만든 화면이에요. 앱이나 파일에는 손댈 수 없어요.',
} as const
