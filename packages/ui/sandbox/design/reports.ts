// Reports where things are on the page, so that the host can place its own elements over them.

import { DESIGN_PAGE_LIMITS as LIMITS } from '@pelmoria/contract'
import { markedAt, onPage, viewBox } from './elements'
import { postToHost } from './host'

/** Reports where the elements with pins are, so that the host can place them. */
export const reportPins = (pins: number[]) => {
  if (pins.length === 0) return
  const items = pins.flatMap((at) => {
    const element = markedAt(at)
    return element ? [{ at, ...onPage(viewBox(element)) }] : []
  })
  postToHost({ type: 'boxes', items })
}

/** Returns a function that reports the visible embedded websites when they have changed. */
export const embedsReporter = (): (() => void) => {
  let reported: string | undefined
  return () => {
    const items = [...document.querySelectorAll<HTMLIFrameElement>('iframe[src]')]
      .filter((frame) => /^https:/i.test(frame.src) && !frame.closest('[data-pmx-hidden]'))
      .map((frame) => ({ url: frame.src.slice(0, LIMITS.embedUrl), ...onPage(viewBox(frame)) }))
      .filter(({ w, h }) => w > 0 && h > 0)
      .slice(0, LIMITS.embeds)
    if (JSON.stringify(items) === reported) return
    reported = JSON.stringify(items)
    postToHost({ type: 'embeds', items })
  }
}
