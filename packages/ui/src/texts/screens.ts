/** The names in the sidebar, apart from the other texts of their screens, which load with the screen. */
export const SCREEN_NAMES = {
  vault: '비밀 보관함',
  dispatch: '지시함',
  automations: '자동화',
} as const
