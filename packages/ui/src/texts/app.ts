/** The shared texts of the window's frame. */
export const appTexts = {
  projectPlaceholder: (name: string) => `${name}에서 할 일을 적어요`,
} as const
