// Which guides the person has seen on this device. All windows of the application share this state.
import { fields, parseJson, texts } from '@pelmoria/contract'
import { PageStore, usePageStore } from '../kit'

interface GuideState {
  /** The person has turned the guides off. */
  off: boolean
  seen: readonly string[]
}

const GUIDE_KEY = 'pelmoria.guide.v1'

/** The page's local storage, or null if it has none. */
export const storage = (): Storage | null => {
  try {
    return globalThis.localStorage ?? null
  } catch {
    return null // blocked by the browser's settings
  }
}

const storedState = (): GuideState => {
  const { off, seen } = fields(parseJson(storage()?.getItem(GUIDE_KEY) ?? ''))
  return { off: off === true, seen: texts(seen) }
}

class GuideStore extends PageStore<GuideState> {
  resets = 0

  write(changes: Partial<GuideState>): void {
    const { off, seen } = { ...this.state, ...changes }
    try {
      storage()?.setItem(GUIDE_KEY, JSON.stringify({ off, seen }))
    } catch {
      // The storage is full. The state stays in memory.
    }
    this.set(changes)
  }

  reread = (): void => this.set(storedState())
}

const store = new GuideStore(storedState())

// Another window has changed the state, or the storage was cleared.
globalThis.addEventListener?.('storage', (event) => {
  const { key } = event as StorageEvent
  if (key === GUIDE_KEY || key === null) store.reread()
})

export const guideState = (): GuideState => store.state

export const shouldShowGuide = (id: string, { off, seen } = store.state): boolean =>
  !off && !seen.includes(id)

export const markGuideSeen = (id: string): void => {
  const { seen } = store.state
  if (!seen.includes(id)) store.write({ seen: [...seen, id] })
}

export const setGuideOn = (on: boolean): void => store.write({ off: !on })

export const resetGuide = (): void => {
  store.resets += 1
  store.write({ off: false, seen: [] })
}

/** How often the guides were restarted since the page was loaded. */
export const guideResets = (): number => store.resets

export const useGuideState = (): GuideState => usePageStore(store)

/** Whether the guide should be shown. */
export const useGuide = (id: string): boolean => shouldShowGuide(id, useGuideState())
