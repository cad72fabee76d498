/** The shared texts of the window's frame. */
export const appTexts = {
  toList: '목록으로',
  dropToSplit: '여기에 놓으면 나란히 열려요',
  projectPlaceholder: (name: string) => `${name}에서 할 일을 적어요`,
} as const
