import { type SetStateAction, useState } from 'react'
import { useOutsideState } from '../kit/page-store'
import { keptWork } from './kept-work'

/** A value in `keptWork`, such as an unsent text. It is stored only while it differs from `empty`. */
export const keptState = <Value>(place: string, empty: Value) => {
  const get = (): Value => keptWork.get<Value>(place) ?? empty
  const set = (next: SetStateAction<Value>): void =>
    keptWork.put(place, next instanceof Function ? next(get()) : next, empty)
  return { get, set }
}

/** Like `useState`, but the value survives when the person leaves the screen before they have finished. */
export const useKeptState = <Value>(place: string, first: Value | (() => Value)) => {
  const [empty] = useState(first)
  const { get, set } = keptState(place, empty)
  return [useOutsideState(keptWork.subscribe, get), set] as const
}
