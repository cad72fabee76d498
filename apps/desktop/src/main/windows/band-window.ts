import { BAND_CHANNELS } from '@pelmoria/contract'
import { push, serve } from '../bridge/serve'
import type { BandSurface } from '../desktop-control/band'
import type { AppWindow, DesktopPlatform, Rect } from '../platform'
import { bandNotice } from './band-notice'

const TITLE = 'AI 조작 중 — pelmoria'

/**
 * Registers the channels of the band, which tells that the AI controls the PC and has the stop button. Returns the
 * function that opens the band.
 */
export const bandMaker = (platform: DesktopPlatform) => {
  let current: { window: AppWindow; app: string | null; onStop(): void } | undefined
  const bandWin = () => current?.window ?? null
  serve(
    platform,
    BAND_CHANNELS,
    { from: bandWin },
    { app: () => current?.app ?? null, stop: () => current?.onStop() },
  )

  const open = async (onStop: () => void, bounds: Rect): Promise<BandSurface> => {
    const window = await platform.openWindow({
      page: 'band.html',
      title: TITLE,
      background: '#17181b',
      floating: true,
      ...bounds,
    })
    const band: typeof current = { window, app: null, onStop }
    current = band
    // The browser adds its own close button. The AI must not go on working without the band, so closing it stops the
    // turn.
    window.onClose(() => {
      onStop()
      return 'hide'
    })
    await window.loaded
    return {
      get destroyed() {
        return window.destroyed
      },
      async show(app, bounds) {
        band.app = app
        push(window, BAND_CHANNELS, 'onApp', app)
        await window.setBounds(bounds)
        await window.showInactive()
      },
      hide: () => window.hide(),
    }
  }

  return async (onStop: () => void, bounds: Rect): Promise<BandSurface> => {
    try {
      if (platform.canFloat) return await open(onStop, bounds)
    } catch (error) {
      console.error("[pelmoria] the band's window could not be opened", error)
    }
    return bandNotice(platform, onStop)
  }
}
