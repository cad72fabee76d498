import { useState } from 'react'

/** A choice that the next start of the page finds again, or that lives as long as the page where nothing can be stored. */
export const useStored = <Value>(
  name: string,
  read: (text: string | null) => Value,
  write: (value: Value) => string,
) => {
  const [value, setValue] = useState(() => read(stored(name)))
  const choose = (next: Value) => {
    setValue(next)
    try {
      localStorage.setItem(name, write(next))
    } catch {
      // Then it lives as long as the page.
    }
  }
  return [value, choose] as const
}

const stored = (name: string): string | null => {
  try {
    return localStorage.getItem(name)
  } catch {
    return null
  }
}
