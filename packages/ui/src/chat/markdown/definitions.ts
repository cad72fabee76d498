import { createContext } from 'react'
import type { Blocks } from './blocks'

/** The link definitions of the whole text, for its pieces. */
export const DefinitionsContext = createContext<Blocks['definitions'] | null>(null)

/** A piece with the definitions that it refers to. */
export const withDefinitions = (piece: string, definitions: Blocks['definitions']): string => {
  if (definitions.size === 0) return piece
  const names = new Set(Array.from(piece.matchAll(/\[([^[\]]+)\]/g), ([, name = '']) => name.toLowerCase()))
  const lines = [...names].flatMap((name) => definitions.get(name) ?? [])
  return lines.length > 0 ? `${piece}\n\n${lines.join('\n')}\n` : piece
}
