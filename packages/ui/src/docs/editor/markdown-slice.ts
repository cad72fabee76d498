import { type Node, Slice } from '@milkdown/prose/model'

/** Any text can be read as paragraphs, and an indented one as code. */
const IN_ANY_TEXT = ['paragraph', 'code_block']
const NOTE = /^\[\^([^\]\s]+)\]:/gm

const freeLabel = (label: string, taken: Set<string>, n = 2): string =>
  taken.has(`${label}-${n}`) ? freeLabel(label, taken, n + 1) : `${label}-${n}`

/** Every document counts its notes from 1, and two of one label would both be read as the first. */
const withNotesApart = (text: string, document: Node): string => {
  const notes = document.children.filter(({ type }) => type.name === 'footnote_definition')
  const taken = new Set(notes.map(({ attrs }) => String(attrs.label)))
  return [...text.matchAll(NOTE)].reduce(
    (now, [, label = '']) =>
      taken.has(label) ? now.replaceAll(`[^${label}]`, `[^${freeLabel(label, taken)}]`) : now,
    text,
  )
}

/** What a pasted text says in Markdown, such as a copied document. Nothing for other texts. */
export const markdownSlice = (
  text: string,
  document: Node,
  parse: (markdown: string) => Node,
): Slice | undefined => {
  const { content, children } = parse(withNotesApart(text, document))
  return children.every(({ type }) => IN_ANY_TEXT.includes(type.name)) ? undefined : new Slice(content, 0, 0)
}
