import type { Options } from 'react-markdown'

/** A footnote that fits on one line. */
const NOTE = /^\[\^([^\]\s\\&]+)\]: +(\S.*)$/
const REFERENCE = /\[\^([^\]\s\\&]+)\]/g
/** Text in which a reference may be part of code, or escaped. */
const IN_DOUBT = /`|~~~|\\\[\^|^(?: {4}|\t).*\[\^/m

/** The maximum number of references. All notes are rendered at once, each with a link back to every reference. */
const MAX_REFERENCES = 600

interface Parts {
  /** The text without its notes. A reference such as "[^2.3]" is the third one to note 2. */
  body: string
  /** The footnotes, after a line with all references to them: the parser drops footnotes without a reference. */
  notes: string
}

/**
 * Separates the footnotes at the end of a text from the rest, which can then be cut into pieces. Null without
 * footnotes, with too many references, or where that might change the meaning.
 */
export const splitFootnotes = (text: string): Parts | null => {
  const lines = text.split(/\r?\n/)
  const end = lines.findLastIndex((line) => line.trim() && !NOTE.test(line)) + 1
  const noteTexts = new Map<string, string>()
  for (const line of lines.slice(end)) {
    const [, label = '', noteText = ''] = NOTE.exec(line) ?? []
    if (label && !noteTexts.has(label.toLowerCase())) noteTexts.set(label.toLowerCase(), noteText)
  }
  const before = lines.slice(0, end).join('\n')
  if (
    noteTexts.size === 0 ||
    IN_DOUBT.test(before) ||
    [...noteTexts.values()].some((said) => said.includes('[^'))
  )
    return null

  const uses = new Map<string, { number: number; times: number }>()
  const body = before.replace(REFERENCE, (whole, name: string) => {
    const label = name.toLowerCase()
    if (!noteTexts.has(label)) return whole
    const use = uses.get(label) ?? { number: uses.size + 1, times: 0 }
    use.times++
    uses.set(label, use)
    return `[^${use.number}.${use.times}]`
  })
  const used = [...uses]
  if (used.reduce((sum, [, { times }]) => sum + times, 0) > MAX_REFERENCES) return null
  const references = used.map(([, { number, times }]) => `[^${number}]`.repeat(times))
  const notes = used.map(([label, { number }]) => `[^${number}]: ${noteTexts.get(label)}`)
  return { body: `${body}\n`, notes: `${references.join('')}\n\n${notes.join('\n')}\n` }
}

/**
 * Adds an empty footnote for each reference, since the parser ignores references without a footnote in the same text.
 */
export const withNoteStubs = (piece: string): string => {
  const references = piece.match(/\[\^\d+\.\d+\]/g) ?? []
  return references.length > 0
    ? `${piece}\n\n${references.map((reference) => `${reference}: .`).join('\n')}\n`
    : piece
}

type RehypeOptions = NonNullable<Options['remarkRehypeOptions']>

/** Renders a reference such as "[^2.3]", the third one to note 2, with the id to which that note links back. */
export const referencesTo = (prefix: string): RehypeOptions => ({
  handlers: {
    footnoteReference: (_, { identifier }: { identifier: string }) => {
      const [number = '', times = ''] = identifier.split('.')
      const properties = {
        href: `#${prefix}fn-${number}`,
        id: `${prefix}fnref-${number}${times === '1' ? '' : `-${times}`}`,
        dataFootnoteRef: true,
        ariaDescribedBy: ['footnote-label'],
      }
      const link = { type: 'element', tagName: 'a', properties, children: [{ type: 'text', value: number }] }
      return { type: 'element', tagName: 'sup', properties: {}, children: [link] } as never
    },
  },
})

/** Removes the line of references that `splitFootnotes` adds for the parser, and leaves the footnotes. */
export const removeReferenceLine = () => (tree: { children: { tagName?: string }[] }) => {
  tree.children = tree.children.filter(({ tagName }) => tagName === 'section')
}
