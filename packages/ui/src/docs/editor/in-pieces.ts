// The editor reads and writes a document in one go, which for a long one stops the page for many seconds.
import type { Node } from '@milkdown/prose/model'
import type { Definition, FootnoteDefinition, Nodes } from 'mdast'
import { markdown, PIECE_LENGTH, parsedPieces } from '../save/blocks'
import { inTimeSlices } from '../time-slices'

type Target = Definition | FootnoteDefinition

/** What references can point to. A footnote's content is not needed for that. */
const targetsIn = (node: Nodes): Target[] => {
  if (node.type === 'definition') return [node]
  const inner = 'children' in node ? node.children.flatMap(targetsIn) : []
  return node.type === 'footnoteDefinition' ? [{ ...node, children: [] }, ...inner] : inner
}

/** Labels match in any letter case. */
const fold = (text: string) => text.toLowerCase().toUpperCase()

/** What may be a definition: the first word of each label that is followed by a colon. */
const labelsIn = (text: string): string[] => [
  ...new Set(
    [...text.matchAll(/\[\s*((?:[^[\]\\\s]|\\.)+)(?:[^[\]\\]|\\.)*\]:/g)].map(([, word = '']) => fold(word)),
  ),
]

const targetLines = async (text: string): Promise<{ word: string; line: string }[]> => {
  const lines: { word: string; line: string }[] = []
  for await (const { nodes } of inTimeSlices(parsedPieces(text))) {
    for (const target of nodes.flatMap(targetsIn)) {
      const line = markdown.stringify({ type: 'root', children: [target] })
      lines.push({ word: fold(target.identifier.replace(/ .*/, '')), line })
    }
  }
  return lines
}

/** The editor has no blocks for what begins here in the text. */
export class Unreadable extends Error {
  constructor(
    readonly offset: number,
    cause: unknown,
  ) {
    super('the editor cannot show this text', { cause })
  }
}

interface ReadPiece {
  blocks: readonly Node[]
  /** Where the piece ends in the text. */
  end: number
}

/**
 * The editor's blocks for a text, piece by piece. One that may refer to definitions is read behind them, and a rule;
 * only for such a piece is the whole text searched first.
 */
export async function* readInPieces(
  text: string,
  parse: (markdown: string) => Node,
): AsyncGenerator<ReadPiece> {
  if (text.length <= PIECE_LENGTH) return yield { blocks: parse(text).children, end: text.length }
  const whole = text.replace(/^\uFEFF/, '')
  const labels = labelsIn(whole)
  let empty = true
  let targets: Awaited<ReturnType<typeof targetLines>> | undefined
  let read = text.length - whole.length
  try {
    for await (const piece of inTimeSlices(parsedPieces(whole))) {
      const folded = fold(piece.text)
      const refers = labels.some((word) => folded.includes(word))
      if (refers) targets ??= await targetLines(whole)
      const lines = refers
        ? (targets ?? []).flatMap(({ word, line }) => (folded.includes(word) ? line : []))
        : []
      const nodes = parse([...lines, '***\n', piece.text].join('\n')).children
      const blocks = nodes.slice(nodes.findIndex(({ type }) => type.name === 'hr') + 1)
      empty &&= blocks.length === 0
      read += piece.text.length
      yield { blocks, end: read }
    }
  } catch (error) {
    throw new Unreadable(read, error)
  }
  if (empty) yield { blocks: parse('').children, end: text.length }
}

/** A list takes its marker from a list before it, so a piece ends only with text. */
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

/** The editor's Markdown for a document. */
export const writeInPieces = async (doc: Node, write: (doc: Node) => string): Promise<string> => {
  const texts: string[] = []
  for await (const piece of inTimeSlices(cutAfterText(doc))) texts.push(write(piece))
  return texts.filter(Boolean).join('\n')
}
