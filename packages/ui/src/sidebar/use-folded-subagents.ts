/*
 * Keeps a set of conversation keys in `localStorage` as a JSON array, through `useStored`.
 */
import { useStored } from './use-stored'

/**
 * Text that does not parse and JSON that is not an array both give an empty set, so nothing is
 * folded.
 */
const read = (text: string | null): ReadonlySet<string> => {
  try {
    const conversations: unknown = JSON.parse(text ?? '')
    return new Set(Array.isArray(conversations) ? conversations : [])
  } catch {
    return new Set()
  }
}
const write = (conversations: ReadonlySet<string>) => JSON.stringify([...conversations])

/** The conversations whose sub-agents the person has folded away. */
export const useFoldedSubagents = () => {
  const [folded, setFolded] = useStored('pelmoria.sidebar.foldedSubagents', read, write)
  const toggle = (key: string) => {
    const next = new Set(folded)
    // `delete` returns false if the key was absent; only then is it added.
    if (!next.delete(key)) next.add(key)
    setFolded(next)
  }
  return { folded, toggle }
}

export type FoldedSubagents = ReturnType<typeof useFoldedSubagents>
