// Logs what the person does with the guides. The log stays on this device.
import { parseJson } from '@pelmoria/contract'
import { storage } from './guide-state'

export type GuideApp = 'desktop' | 'web'

interface GuideAction {
  guide: 'start' | 'feature' | 'tour'
  id: string
  action: 'shown' | 'next' | 'done' | 'skipped' | 'try'
  /** The position of a tour's step. */
  step?: number
}

interface GuideEvent extends GuideAction {
  v: 1
  at: number
  /** The kind of application and the width of its page. */
  surface: `${GuideApp}-${'narrow' | 'wide'}`
}

const GUIDE_EVENTS_KEY = 'pelmoria.guide.events.v1'
const EVENTS_MAX = 300

let app: GuideApp = 'desktop'

/** Sets the kind of application that the log records. If several screens share a page, the last call counts. */
export const setGuideApp = (kind: GuideApp): void => {
  app = kind
}

const isNarrow = (): boolean => typeof matchMedia === 'function' && matchMedia('(max-width: 767px)').matches

export const guideEvents = (): GuideEvent[] => {
  const stored = parseJson(storage()?.getItem(GUIDE_EVENTS_KEY) ?? '')
  return Array.isArray(stored) ? stored : []
}

export const logGuide = ({ guide, id, action, step }: GuideAction): void => {
  const surface: GuideEvent['surface'] = `${app}-${isNarrow() ? 'narrow' : 'wide'}`
  const event: GuideEvent = {
    v: 1,
    at: Date.now(),
    guide,
    id,
    action,
    surface,
    ...(step !== undefined && { step }),
  }
  try {
    storage()?.setItem(GUIDE_EVENTS_KEY, JSON.stringify([...guideEvents(), event].slice(-EVENTS_MAX)))
  } catch {
    // If the storage is full, only the log entry is lost.
  }
}
