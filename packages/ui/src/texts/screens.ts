/** The names of screens in the sidebar. The other texts of a screen load together with the screen. */
export const SCREEN_NAMES = {
  vault: '비밀 보관함',
  dispatch: '지시함',
  automations: '자동화',
} as const
