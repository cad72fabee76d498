import { type MirrorWindow, parseJson, records } from '@pelmoria/contract'

const STORAGE_KEY = 'pelmoria.appMirror.tabs'

/** Identifies a stored tab by its application and title, since window ids change when an application restarts. */
export type StoredTab = Pick<MirrorWindow, 'app' | 'title'>

export const isSameTab = (a: StoredTab, b: StoredTab) => a.app === b.app && a.title === b.title

export const rememberedTabs = (): StoredTab[] => {
  try {
    return records(parseJson(localStorage.getItem(STORAGE_KEY) ?? '')).flatMap(({ app, title }) =>
      typeof app === 'string' && typeof title === 'string' ? [{ app, title }] : [],
    )
  } catch {
    return [] // the page has no storage
  }
}

export const rememberTabs = (list: StoredTab[]): void => {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(list.map(({ app, title }) => ({ app, title }))))
  } catch {
    // Ignore a failure: without storage, the tabs are not restored.
  }
}

/** Finds the window of a stored tab: the one with its title, else the application's only window. */
export const againOf = (windows: MirrorWindow[], { app, title }: StoredTab): MirrorWindow | undefined => {
  const ofApp = windows.filter((window) => window.app === app)
  return ofApp.find((window) => window.title === title) ?? (ofApp.length === 1 ? ofApp[0] : undefined)
}
