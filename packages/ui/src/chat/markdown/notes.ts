import type { Options } from 'react-markdown'

/** A note that begins and ends in its line. */
const NOTE = /^\[\^([^\]\s\\&]+)\]: +(\S.*)$/
const REFERENCE = /\[\^([^\]\s\\&]+)\]/g
/** Where a reference may be code, or no reference. */
const IN_DOUBT = /`|~~~|\\\[\^|^(?: {4}|\t).*\[\^/m

/** The notes are drawn in one go, each with a way back to every reference. */
const MOST_REFERENCES = 600

interface Parts {
  /** The text, whose references tell the number of their note and how often it was referred to by then. */
  body: string
  /** The notes, behind a line with all references to them. */
  notes: string
}

/** Takes the notes at the end from a text, which can then be cut into pieces. In doubt they stay. */
export const takeNotes = (text: string): Parts | null => {
  const lines = text.split(/\r?\n/)
  const end = lines.findLastIndex((line) => line.trim() && !NOTE.test(line)) + 1
  const words = new Map<string, string>()
  for (const line of lines.slice(end)) {
    const [, label = '', said = ''] = NOTE.exec(line) ?? []
    if (label && !words.has(label.toLowerCase())) words.set(label.toLowerCase(), said)
  }
  const before = lines.slice(0, end).join('\n')
  if (words.size === 0 || IN_DOUBT.test(before) || [...words.values()].some((said) => said.includes('[^')))
    return null

  const uses = new Map<string, { number: number; times: number }>()
  const body = before.replace(REFERENCE, (whole, name: string) => {
    const label = name.toLowerCase()
    if (!words.has(label)) return whole
    const use = uses.get(label) ?? { number: uses.size + 1, times: 0 }
    use.times++
    uses.set(label, use)
    return `[^${use.number}.${use.times}]`
  })
  const used = [...uses]
  if (used.reduce((sum, [, { times }]) => sum + times, 0) > MOST_REFERENCES) return null
  const references = used.map(([, { number, times }]) => `[^${number}]`.repeat(times))
  const notes = used.map(([label, { number }]) => `[^${number}]: ${words.get(label)}`)
  return { body: `${body}\n`, notes: `${references.join('')}\n\n${notes.join('\n')}\n` }
}

/** The parser takes for references only what has a note in the same text. */
export const withNoteStubs = (piece: string): string => {
  const references = piece.match(/\[\^\d+\.\d+\]/g) ?? []
  return references.length > 0
    ? `${piece}\n\n${references.map((reference) => `${reference}: .`).join('\n')}\n`
    : piece
}

type RehypeOptions = NonNullable<Options['remarkRehypeOptions']>

/** Draws the references of a body as they are drawn beside their notes. */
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

/** Leaves out the line with the references. */
export const notesAlone = () => (tree: { children: { tagName?: string }[] }) => {
  tree.children = tree.children.filter(({ tagName }) => tagName === 'section')
}
