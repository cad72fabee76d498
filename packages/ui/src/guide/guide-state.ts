// Which guides the person has seen on this device. All windows of the application share it.
import { fields, parseJson, texts } from '@pelmoria/contract'
import { PageStore, usePageStore } from '../kit'

interface GuideState {
  /** The person wants no guide. */
  off: boolean
  seen: readonly string[]
}

const GUIDE_KEY = 'pelmoria.guide.v1'

/** Null where the page has none. */
export const storage = (): Storage | null => {
  try {
    return globalThis.localStorage ?? null
  } catch {
    return null // closed by the browser's settings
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
      // A full storage: the guide goes on from memory.
    }
    this.set(changes)
  }

  reread = (): void => this.set(storedState())
}

const store = new GuideStore(storedState())

// Another window has written, or the storage was cleared.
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

/** How often the guide was started over in this page. */
export const guideResets = (): number => store.resets

export const useGuideState = (): GuideState => usePageStore(store)

/** Whether a guide is due. */
export const useGuide = (id: string): boolean => shouldShowGuide(id, useGuideState())
