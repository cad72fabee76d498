import type { DesignFrame } from '@pelmoria/contract'
import { useState } from 'react'
import { useWindowEvent } from '../../kit'
import { type Direction, type Position, stepper } from './show-rules'

interface SlideInfo {
  steps: number
  notes: string
}

/** A show's position, and what its slides have reported about themselves. */
export const useShow = (slides: readonly DesignFrame[], start: number) => {
  const [position, setPosition] = useState<Position>({ index: start, step: 0 })
  const [infos, setInfos] = useState<ReadonlyMap<string, SlideInfo>>(new Map())
  const infoOf = (index: number) => infos.get(slides[index]?.name ?? '')
  // The audience's window can receive a position before it has the list of slides.
  const clampIndex = (index: number) => Math.max(0, Math.min(index, slides.length - 1))
  const index = clampIndex(position.index)

  const go = (direction: Direction) =>
    setPosition((from) => {
      const to = stepper(
        { ...from, index: clampIndex(from.index) },
        slides.length,
        (at) => infoOf(at)?.steps,
        direction,
      )
      return to.index === from.index && to.step === from.step ? from : to
    })
  const onInfo = (name: string, steps: number, notes: string) =>
    setInfos((known) => new Map(known).set(name, { steps, notes }))

  return { position, setPosition, index, info: infoOf(index), go, onInfo }
}

/** Handles keys before the screen under the show can. `handle` returns whether the key had a meaning. */
export const useShowKeys = (handle: (event: KeyboardEvent) => boolean): void => {
  const onKey = (event: KeyboardEvent) => {
    if (event.metaKey || event.ctrlKey || event.altKey) return
    event.stopImmediatePropagation()
    // A button that was reached with Tab must be pressable.
    const pressesButton = event.target instanceof HTMLButtonElement && ['Enter', ' '].includes(event.key)
    if (!pressesButton && handle(event)) event.preventDefault()
  }
  useWindowEvent('keydown', onKey, true)
}
