/** The larger features that a person switches on as apps. */
export const APP_IDS = ['image', 'video', 'tax', 'dispatch', 'cards', 'slides', 'meeting'] as const
export type AppId = (typeof APP_IDS)[number]

export interface AppEntry {
  id: AppId
  name: string
  description: string
  /** The app's requirements, one line each. */
  needs: string[]
  installed: boolean
}
