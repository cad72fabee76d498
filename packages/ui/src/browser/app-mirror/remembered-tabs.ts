import { type MirrorWindow, parseJson, records } from '@pelmoria/contract'

const STORAGE_KEY = 'pelmoria.appMirror.tabs'

/** Window ids change when an application restarts, so a tab is stored by its names. */
export type Remembered = Pick<MirrorWindow, 'app' | 'title'>

export const sameEntry = (a: Remembered, b: Remembered) => a.app === b.app && a.title === b.title

export const rememberedTabs = (): Remembered[] => {
  try {
    return records(parseJson(localStorage.getItem(STORAGE_KEY) ?? '')).flatMap(({ app, title }) =>
      typeof app === 'string' && typeof title === 'string' ? [{ app, title }] : [],
    )
  } catch {
    return [] // the page has no storage
  }
}

export const rememberTabs = (list: Remembered[]): void => {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(list.map(({ app, title }) => ({ app, title }))))
  } catch {
    // Ignore a failure: without storage, the tabs are not restored.
  }
}

/** Finds the window of a stored tab: the one with its title, else the application's only window. */
export const againOf = (windows: MirrorWindow[], { app, title }: Remembered): MirrorWindow | undefined => {
  const ofApp = windows.filter((window) => window.app === app)
  return ofApp.find((window) => window.title === title) ?? (ofApp.length === 1 ? ofApp[0] : undefined)
}
