import { type SetStateAction, useState } from 'react'
import { useOutsideState } from '../kit/page-store'
import { keptWork } from './kept-work'

/** What the person has begun to write at a place of `keptWork`. It is kept while it differs from `empty`. */
export const keptState = <Value>(place: string, empty: Value) => {
  const get = (): Value => keptWork.get<Value>(place) ?? empty
  const set = (next: SetStateAction<Value>): void =>
    keptWork.put(place, next instanceof Function ? next(get()) : next, empty)
  return { get, set }
}

/** As `useState`, for a field whose screen the person may leave in the middle of writing. */
export const useKeptState = <Value>(place: string, first: Value | (() => Value)) => {
  const [empty] = useState(first)
  const { get, set } = keptState(place, empty)
  return [useOutsideState(keptWork.subscribe, get), set] as const
}
