import { changesBetween } from '@pelmoria/contract'

/** After a blank line, unless what follows is indented, as the rest of a list is. */
const PARAGRAPHS = /(?<=\n[ \t\r]*\n)(?=\S)/

const said = (paragraph: string) => paragraph.replaceAll('\r\n', '\n').trimEnd()

interface Change {
  from: number
  to: number
  paragraphs: string[]
}

/** Both made it, as when a save has arrived without an answer. */
const isPartOf =
  (one: Change) =>
  ({ from, to, paragraphs }: Change) =>
    from === one.from &&
    to === one.to &&
    paragraphs.length >= one.paragraphs.length &&
    (one.paragraphs.length > 0 || paragraphs.length === 0) &&
    one.paragraphs.every((paragraph) => paragraphs.map(said).includes(said(paragraph)))

/**
 * The text with what two have changed since `before`, each in other paragraphs. Nothing where both changed the same one.
 * Where both added something, the person's comes first.
 */
export const joinEdits = (before: string, mine: string, theirs: string): string | undefined => {
  const old = before.split(PARAGRAPHS)
  const changesOf = (text: string) => {
    const now = text.split(PARAGRAPHS)
    return changesBetween(old.map(said), now.map(said)).map(
      ({ from, to, start, end }): Change => ({ from, to, paragraphs: now.slice(start, end) }),
    )
  }
  const others = changesOf(theirs)
  const own = changesOf(mine).filter((one) => !others.some(isPartOf(one)))
  const isShared = own.some((one) => others.some((other) => one.from < other.to && other.from < one.to))
  if (isShared) return undefined

  const joined: string[] = []
  let done = 0
  for (const { from, to, paragraphs } of [...own, ...others].sort((a, b) => a.from - b.from || a.to - b.to)) {
    joined.push(...old.slice(done, from), ...paragraphs)
    done = to
  }
  joined.push(...old.slice(done))
  const eol = before.includes('\r\n') ? '\r\n' : '\n'
  // The last paragraph of one text may stand in the middle now.
  return joined
    .map((text, k) =>
      k === joined.length - 1 || /\n[ \t\r]*\n$/.test(text) ? text : text.trimEnd() + eol + eol,
    )
    .join('')
}
