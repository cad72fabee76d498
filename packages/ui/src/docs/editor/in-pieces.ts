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

/** The editor's document for a text. Each piece is read behind the definitions that it may refer to, and a rule. */
export const readInPieces = async (
  text: string,
  parse: (markdown: string) => Node,
  signal: AbortSignal,
): Promise<Node> => {
  if (text.length <= PIECE_LENGTH) return parse(text)
  const pieces: string[] = []
  const targets: { word: string; line: string }[] = []
  for await (const piece of inTimeSlices(parsedPieces(text.replace(/^\uFEFF/, '')))) {
    signal.throwIfAborted()
    pieces.push(piece.text)
    for (const target of piece.nodes.flatMap(targetsIn)) {
      const line = markdown.stringify({ type: 'root', children: [target] })
      targets.push({ word: fold(target.identifier.replace(/ .*/, '')), line })
    }
  }

  const children: Node[] = []
  for await (const piece of inTimeSlices(pieces)) {
    signal.throwIfAborted()
    const folded = fold(piece)
    const lines = targets.flatMap(({ word, line }) => (folded.includes(word) ? line : []))
    const nodes = parse([...lines, '***\n', piece].join('\n')).children
    children.push(...nodes.slice(nodes.findIndex(({ type }) => type.name === 'hr') + 1))
  }
  const empty = parse('')
  return children.length > 0 ? empty.type.create(null, children) : empty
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
