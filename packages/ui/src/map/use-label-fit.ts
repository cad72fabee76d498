import { useLayoutEffect, useRef, useState } from 'react'
import { LABEL_X } from './radar-layout'

/** The height of the drawing, in its own units. */
const HEIGHT = 628

/** At this scale the drawing's smallest type is 11 px high. */
const MIN_SCALE = 0.92

export interface LabelFit {
  /** How much the labels grow, so that they stay readable in a small drawing. */
  zoom: number
  /** The width between a column of labels and the edge of the drawing's parent, in the drawing's units. */
  room: number
}

/** Computes how large the labels must be, and how much room they have, in the drawing that gets the ref. */
export const useLabelFit = () => {
  const frame = useRef<HTMLDivElement>(null)
  const [fit, setFit] = useState<LabelFit>({ zoom: 1, room: 0 })
  useLayoutEffect(() => {
    const drawing = frame.current
    const parent = drawing?.parentElement
    if (!drawing || !parent) return
    const measure = () => {
      const scale = drawing.clientHeight / HEIGHT
      if (scale === 0) return // hidden
      const room = Math.max(0, (parent.clientWidth / 2 - 8) / scale - LABEL_X)
      setFit({ zoom: Math.max(1, MIN_SCALE / scale), room })
    }
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(parent)
    return () => sizes.disconnect()
  }, [])
  return [frame, fit] as const
}
