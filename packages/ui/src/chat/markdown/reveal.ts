import { type RefObject, useLayoutEffect } from 'react'
import { MORPH_MS, motionOk } from '../../kit'

const LINE = 'p, li, h1, h2, h3, h4, h5, h6, pre, blockquote, tr, hr'
const STEP_MS = 70

/** Lets the lines of a new answer come in one after another, once, when it is first drawn. */
export const useReveal = (text: RefObject<HTMLElement | null>, reveal: boolean) => {
  // biome-ignore lint/correctness/useExhaustiveDependencies: later changes neither start nor repeat it
  useLayoutEffect(() => {
    if (!reveal || !motionOk()) return
    const lines = [...(text.current?.querySelectorAll(LINE) ?? [])].filter(
      (line) => !line.querySelector(LINE),
    )
    lines.forEach((line, index) => {
      line.animate([{ opacity: 0, translate: '0 6px' }, {}], {
        duration: MORPH_MS,
        delay: index * STEP_MS,
        easing: 'ease-out',
        fill: 'backwards',
      })
    })
  }, [])
}
