import { useState } from 'react'

/** A choice that is kept in `localStorage`, or only until the page closes where that is not available. */
export const useStored = <Value>(
  name: string,
  read: (text: string | null) => Value,
  write: (value: Value) => string,
) => {
  const [value, setValue] = useState(() => read(readStored(name)))
  const choose = (next: Value) => {
    setValue(next)
    try {
      localStorage.setItem(name, write(next))
    } catch {
      // The choice then lasts until the page closes.
    }
  }
  return [value, choose] as const
}

const readStored = (name: string): string | null => {
  try {
    return localStorage.getItem(name)
  } catch {
    return null
  }
}
