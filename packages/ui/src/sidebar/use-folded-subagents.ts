import { useStored } from './use-stored'

const read = (text: string | null): ReadonlySet<string> => {
  try {
    const keys: unknown = JSON.parse(text ?? '')
    return new Set(Array.isArray(keys) ? keys : [])
  } catch {
    return new Set()
  }
}
const write = (keys: ReadonlySet<string>) => JSON.stringify([...keys])

/** The conversations whose sub-agents the person has folded away. */
export const useFoldedSubagents = () => {
  const [folded, setFolded] = useStored('pelmoria.sidebar.foldedSubagents', read, write)
  const toggle = (key: string) => {
    const next = new Set(folded)
    if (!next.delete(key)) next.add(key)
    setFolded(next)
  }
  return { folded, toggle }
}

export type FoldedSubagents = ReturnType<typeof useFoldedSubagents>
