// Reads and writes documents in pieces: in one go, a long document would block the page for many seconds.
import { Fragment, type Node } from '@milkdown/prose/model'
import type { Definition, FootnoteDefinition, Nodes } from 'mdast'
import type { LongTable } from '../../chat/markdown/long-table'
import { markdown, PIECE_LENGTH, parsedPieces } from '../save/blocks'
import { inTimeSlices } from '../time-slices'

type Target = Definition | FootnoteDefinition

/** All link and footnote definitions in a node. References need only a footnote's label, so its content is left out. */
const definitionsIn = (node: Nodes): Target[] => {
  if (node.type === 'definition') return [node]
  const inner = 'children' in node ? node.children.flatMap(definitionsIn) : []
  return node.type === 'footnoteDefinition' ? [{ ...node, children: [] }, ...inner] : inner
}

/** Labels are compared without regard to case. Both steps are needed, as "ẞ" and "ß" become equal only then. */
const fold = (text: string) => text.toLowerCase().toUpperCase()

/** Labels that may belong to a definition ("[label]:"), each cut to its first word. */
const labelsIn = (text: string): string[] => [
  ...new Set(
    [...text.matchAll(/\[\s*((?:[^[\]\\\s]|\\.)+)(?:[^[\]\\]|\\.)*\]:/g)].map(([, word = '']) => fold(word)),
  ),
]

/**
 * The Markdown of each definition in the text. `word` is the first word of its label: text without that word cannot use
 * the definition.
 */
const definitionLines = async (text: string): Promise<{ word: string; line: string }[]> => {
  const lines: { word: string; line: string }[] = []
  for await (const { nodes } of inTimeSlices(parsedPieces(text))) {
    for (const target of nodes.flatMap(definitionsIn)) {
      const line = markdown.stringify({ type: 'root', children: [target] })
      lines.push({ word: fold(target.identifier.replace(/ .*/, '')), line })
    }
  }
  return lines
}

/** The editor has no blocks for the text that begins at `offset`. */
export class Unreadable extends Error {
  constructor(
    readonly offset: number,
    cause: unknown,
  ) {
    super('the editor cannot show this text', { cause })
  }
}

/** Parses a long table a few rows at a time. */
const readTable = async (
  { head, rows }: LongTable,
  parse: (markdown: string) => readonly Node[],
): Promise<Node[]> => {
  const parts: Node[] = []
  for await (const run of inTimeSlices(rows)) parts.push(...parse(head + run))
  const allRows = parts.flatMap(({ children }, at) => (at === 0 ? children : children.slice(1)))
  return parts.slice(0, 1).map((table) => table.copy(Fragment.from(allRows)))
}

interface ReadPiece {
  blocks: readonly Node[]
  /** Where the piece ends in the text. */
  end: number
}

/**
 * Parses a text into the editor's blocks, piece by piece. If a piece may refer to link or footnote definitions
 * elsewhere, these are put in front of it, followed by a horizontal rule. Only then is the whole text searched for
 * definitions.
 */
export async function* readInPieces(
  text: string,
  parse: (markdown: string) => Node,
): AsyncGenerator<ReadPiece> {
  if (text.length <= PIECE_LENGTH) return yield { blocks: parse(text).children, end: text.length }
  const whole = text.replace(/^\uFEFF/, '')
  const labels = labelsIn(whole)
  let empty = true
  let targets: Awaited<ReturnType<typeof definitionLines>> | undefined
  let read = text.length - whole.length
  try {
    for await (const piece of inTimeSlices(parsedPieces(whole))) {
      const folded = fold(piece.text)
      const refers = labels.some((word) => folded.includes(word))
      if (refers) targets ??= await definitionLines(whole)
      const lines = refers
        ? (targets ?? []).flatMap(({ word, line }) => (folded.includes(word) ? line : []))
        : []
      /**
       * Parses a part. The link and footnote definitions that it may use are put in front of it, separated by the rule
       * "***".
       */
      const blocksIn = (part: string) => {
        const nodes = parse([...lines, '***\n', part].join('\n')).children
        return nodes.slice(nodes.findIndex(({ type }) => type.name === 'hr') + 1)
      }
      const blocks = piece.table ? await readTable(piece.table, blocksIn) : blocksIn(piece.text)
      empty &&= blocks.length === 0
      read += piece.text.length
      yield { blocks, end: read }
    }
  } catch (error) {
    throw new Unreadable(read, error)
  }
  if (empty) yield { blocks: parse('').children, end: text.length }
}

/** A list's marker depends on a list directly before it, so a piece ends only after text. */
function* cutAfterText(doc: Node): Generator<Node> {
  let [from, to] = [0, 0]
  for (const node of doc.children) {
    to += node.nodeSize
    if (to - from < PIECE_LENGTH || !node.isTextblock || !node.textContent.trim()) continue
    yield doc.cut(from, to)
    from = to
  }
  if (from < to) yield doc.cut(from, to)
}

/** Writes a document as Markdown, piece by piece. */
export const writeInPieces = async (doc: Node, write: (doc: Node) => string): Promise<string> => {
  const texts: string[] = []
  for await (const piece of inTimeSlices(cutAfterText(doc))) texts.push(write(piece))
  return texts.filter(Boolean).join('\n')
}
