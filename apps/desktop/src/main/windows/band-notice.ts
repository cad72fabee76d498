import { BAND_COPY } from '@pelmoria/contract'
import type { BandSurface } from '../desktop-control/band'
import type { DesktopPlatform } from '../platform'

/** Replaces the band where windows cannot float: a notification that stops the turn when clicked. */
export const bandNotice = (platform: Pick<DesktopPlatform, 'notify'>, onStop: () => void): BandSurface => {
  let shown: { close(): void } | undefined
  const hide = async () => {
    shown?.close()
    shown = undefined
  }
  return {
    destroyed: false,
    hide,
    async show(app) {
      await hide()
      shown = platform.notify({ title: BAND_COPY.acting(app), body: BAND_COPY.clickToStop, click: onStop })
    },
  }
}
