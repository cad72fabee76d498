import { escapeAttribute } from '@pelmoria/contract'

export interface Range {
  start: number
  end: number
}

export interface Splice extends Range {
  text: string
}

export const insertion = (at: number, text: string): Splice => ({ start: at, end: at, text })
export const replacement = ({ start, end }: Range, text: string): Splice => ({ start, end, text })

/**
 * Applies splices that do not overlap. All positions refer to `raw`. If several insert at the same position, the last
 * one in the list comes first in the text.
 */
export const spliced = (raw: string, splices: Splice[]): string => {
  const pieces: string[] = []
  let copied = 0
  for (const { start, end, text } of [...splices]
    .reverse()
    .sort((a, b) => a.start - b.start || a.end - b.end)) {
    pieces.push(raw.slice(copied, start), text)
    copied = end
  }
  return pieces.join('') + raw.slice(copied)
}

export const attributeText = (name: string, value: string): string => `${name}="${escapeAttribute(value)}"`
