/** The larger features that a person switches on as apps. */
export const APP_IDS = ['image', 'video', 'tax', 'dispatch', 'cards', 'slides', 'meeting'] as const
export type AppId = (typeof APP_IDS)[number]

export interface AppEntry {
  id: AppId
  name: string
  description: string
  /** What it takes to use it, a line each. */
  needs: string[]
  installed: boolean
}
