import { type DesignFrame, shownSlides } from '@pelmoria/contract'

/** A running presentation. */
export interface Show {
  /** The visible slides as they were when the show began. A slide that was not loaded by then has no `html`. */
  slides: DesignFrame[]
  start: number
}

/** Starts at the selected slide, or at the next one that is not hidden. Undefined if all slides are hidden. */
export const showOf = (
  frames: DesignFrame[],
  deck: string,
  selected: string | undefined,
): Show | undefined => {
  const slides = shownSlides(frames, deck)
  if (slides.length === 0) return undefined
  const position = Math.max(
    0,
    frames.findIndex(({ name }) => name === selected),
  )
  const start = slides.findIndex((slide) => frames.indexOf(slide) >= position)
  return { slides, start: Math.max(0, start) }
}

/**
 * What a show displays now, given what it displayed before and the deck's current frames. A slide that has left the
 * deck stays as it was last seen. With `frozen`, a slide that has loaded does not change any more.
 */
export const updatedSlides = (
  before: DesignFrame[],
  frames: DesignFrame[],
  frozen: boolean,
): DesignFrame[] => {
  const current = new Map(frames.map((frame) => [frame.name, frame]))
  return before.map((slide) => {
    const now = current.get(slide.name)
    return now?.html && !(frozen && slide.html) ? now : slide
  })
}
