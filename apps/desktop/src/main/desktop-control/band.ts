import type { Rect } from '../platform'

/** 380 px for the sentence and the stop button, and 110 px that the browser covers with its own buttons. */
const BAND_SIZE = { width: 490, height: 36 }
const TOP_MARGIN = 8

/** The top centre of the work area. */
const bandBounds = (area: Rect): Rect => ({
  x: Math.round(area.x + (area.width - BAND_SIZE.width) / 2),
  y: area.y + TOP_MARGIN,
  ...BAND_SIZE,
})

/** Where the band is shown: its window, or a notification. */
export interface BandSurface {
  readonly destroyed: boolean
  /** Shows the band without taking the focus. `app` is null until the agent uses an application. */
  show(app: string | null, bounds: Rect): Promise<void>
  hide(): Promise<void>
}

interface BandHooks {
  make(onStop: () => void, bounds: Rect): Promise<BandSurface>
  /** The work area of the primary display. */
  area(): Promise<Rect>
  stop(key: string): void
}

/**
 * The band at the top of the screen. It tells the person that a conversation operates the desktop, and has a stop
 * button.
 */
export const createBand = ({ make, area, stop }: BandHooks) => {
  let surface: BandSurface | undefined
  let holder: string | null = null
  let app: string | null = null
  let rendered = Promise.resolve()

  const onStop = () => {
    if (holder !== null) stop(holder)
  }

  const updateSurface = async () => {
    if (holder === null) return surface?.hide()
    const bounds = bandBounds(await area())
    if (!surface || surface.destroyed) surface = await make(onStop, bounds)
    if (holder !== null) await surface.show(app, bounds)
  }

  const scheduleUpdate = () => {
    rendered = rendered
      .then(updateSurface)
      .catch((error) => console.error('[pelmoria] the band failed', error))
  }

  return {
    setHolder(key: string | null): void {
      if (key !== holder) app = null
      holder = key
      scheduleUpdate()
    },
    showApp(key: string, appName: string): void {
      if (key !== holder || appName === app) return
      app = appName
      scheduleUpdate()
    },
    /** Resolves when all changes so far have been drawn or have failed. */
    rendered: () => rendered,
  }
}
