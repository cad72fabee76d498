import { type RefObject, useLayoutEffect } from 'react'
import { MORPH_MS, motionOk } from '../../kit'

const LINE = 'p, li, h1, h2, h3, h4, h5, h6, .code-block, blockquote, tr, hr'
const STEP_MS = 70
/** The length of the whole animation. Together with the rendering, an answer is complete within a second. */
const WHOLE_MS = 700
/** More lines than a window shows. The view is at the end of a new answer, so earlier lines are not animated. */
const MAX_LINES = 60

/** Animates the lines of a new answer in, one after another, when it is first rendered. */
export const useReveal = (text: RefObject<HTMLElement | null>, reveal: boolean) => {
  // biome-ignore lint/correctness/useExhaustiveDependencies: later changes neither start nor repeat it
  useLayoutEffect(() => {
    if (!reveal || !motionOk()) return
    const lines = [...(text.current?.querySelectorAll(LINE) ?? [])]
      .filter((line) => !line.querySelector(LINE))
      .slice(-MAX_LINES)
    const step = Math.min(STEP_MS, Math.floor((WHOLE_MS - MORPH_MS) / Math.max(lines.length - 1, 1)))
    lines.forEach((line, index) => {
      line.animate([{ opacity: 0, translate: '0 6px' }, {}], {
        duration: MORPH_MS,
        delay: index * step,
        easing: 'ease-out',
        fill: 'backwards',
      })
    })
  }, [])
}
