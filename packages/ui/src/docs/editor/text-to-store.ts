import { Fragment, type Node } from '@milkdown/prose/model'
import { blocks } from '../save/blocks'
import { keepUntouched } from '../save/keep-untouched'
import { writeInPieces } from './in-pieces'
import type { OpenedText } from './load-text'

const isList = (block?: Node): boolean => block?.type.name.endsWith('_list') === true

const BEGINNING = { blocks: 0, offset: 0 }

/**
 * Returns the text to store for an edited document. Only the pieces around the edit are written and compared. They
 * begin and end with an untouched block, so that the edit cannot affect the text outside.
 */
export const textToStore = async (
  source: string,
  { document, cuts }: Pick<OpenedText, 'document' | 'cuts'>,
  edited: Node,
  write: (doc: Node) => string,
): Promise<string> => {
  const [before, after] = [document.children, edited.children]
  const shorter = Math.min(before.length, after.length)
  let [head, tail] = [0, 0]
  while (head < shorter && before[head]?.eq(after[head] as Node)) head++
  while (head + tail < shorter && before.at(-1 - tail)?.eq(after.at(-1 - tail) as Node)) tail++

  // A list's marker depends on the list before it, so the lists next to the edit are included.
  while (head > 0 && isList(before[head - 1])) head--
  while (tail > 0 && isList(before.at(-tail))) tail--

  const end = { blocks: before.length, offset: source.length }
  let from = cuts.findLast(({ blocks }) => blocks < head) ?? BEGINNING
  let to = cuts.find(({ blocks }) => blocks > before.length - tail) ?? end
  const text = source.slice(from.offset, to.offset)
  const losesLineEnds = source.includes('\r\n') && !text.includes('\r\n')
  // If the text has an invisible block such as a link definition, handle the whole text: when the block before it is
  // deleted, the invisible block moves to the end of the text.
  if (losesLineEnds || (await blocks(text)).some(({ unseen }) => unseen)) [from, to] = [BEGINNING, end]

  /** The blocks between `from` and `to`. An edit may change their number, but not the number of blocks after them. */
  const stretchOf = (all: readonly Node[]) =>
    document.copy(Fragment.from(all.slice(from.blocks, all.length - (before.length - to.blocks))))
  const [opening, now] = [
    await writeInPieces(stretchOf(before), write),
    await writeInPieces(stretchOf(after), write),
  ]
  const changed = await keepUntouched(source.slice(from.offset, to.offset), opening, now)
  return source.slice(0, from.offset) + changed + source.slice(to.offset)
}
