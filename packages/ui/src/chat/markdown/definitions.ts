import { createContext } from 'react'
import type { Blocks } from './blocks'

/** The link definitions of the whole text, to which its pieces may refer. */
export const DefinitionsContext = createContext<Blocks['definitions'] | null>(null)

/** Adds the definitions that a piece refers to. */
export const withDefinitions = (piece: string, definitions: Blocks['definitions']): string => {
  if (definitions.size === 0) return piece
  const names = new Set(Array.from(piece.matchAll(/\[([^[\]]+)\]/g), ([, name = '']) => name.toLowerCase()))
  const lines = [...names].flatMap((name) => definitions.get(name) ?? [])
  return lines.length > 0 ? `${piece}\n\n${lines.join('\n')}\n` : piece
}
