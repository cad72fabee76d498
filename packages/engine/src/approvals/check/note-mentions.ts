import { readFileSync, statSync } from 'node:fs'
import path from 'node:path'
import { fields, records } from '@pelmoria/contract'
import { orNull, type PcPaths } from './pc-paths'
import { textField, writtenPath } from './tool-input'

// Agent programs read notes such as CLAUDE.md by themselves, and include the files that these mention as "@path". An
// included file may mention further ones, so every written text is checked.

/** Limit in bytes. In a longer file only the new text is checked, so that the engine does not stall. */
const LONGEST_NOTE = 1_000_000
/** Checking more would stall the engine, so a text with more mentions counts as one that mentions a key file. */
const MOST_MENTIONS = 10_000

/** The text behind each "@": once as written, and once without Markdown and quotes. */
const mentionsIn = (text: string): Set<string> => {
  const mentions = new Set<string>()
  if (!text.includes('@')) return mentions
  for (const [, word = ''] of text.matchAll(/(?<![\p{L}\p{N}])@((?:[^\s\\]|\\ )+)/gu)) {
    const [whole = ''] = word.replaceAll('\\ ', ' ').split('#', 1)
    const [plain = ''] = /^[^*`'"<>()[\]|,;]*/.exec(whole) ?? []
    mentions.add(whole).add(/^.*[\p{L}\p{N}]/su.exec(plain)?.[0] ?? '')
  }
  return mentions
}

/** The size of a file; null when there is none. */
const sizeOf = (file: string): number | null => {
  const found = orNull(() => statSync(file))
  return found?.isFile() ? found.size : null
}

/**
 * Whether a text that is written to `files` mentions a key file that `before` did not mention. Relative paths in the
 * text are resolved from the folders of these files.
 */
export const mentionsKey = (
  text: string,
  files: readonly string[],
  paths: PcPaths,
  isKey: (file: string) => boolean,
  before = '',
): boolean => {
  const known = mentionsIn(before)
  const added = [...mentionsIn(text)].filter((mention) => mention !== '' && !known.has(mention))
  if (added.length === 0) return false
  const seen = files.flatMap((file) => paths.resolveAll(paths.home, file))
  const folders = [...new Set(seen.map((file) => path.dirname(file)))]
  return (
    added.length * folders.length > MOST_MENTIONS ||
    folders.some((folder) =>
      added.some((mention) => {
        const file = paths.resolve(folder, mention)
        return sizeOf(file) !== null && isKey(file)
      }),
    )
  )
}

/** What the tool would write: the whole file for an edit, but only the new text for a notebook cell or a diff. */
const textAfter = (input: unknown, before: string): string => {
  const { content, new_source, diff, edits } = fields(input)
  if (typeof content === 'string') return content
  if (typeof new_source === 'string') return new_source
  if (typeof diff === 'string') return diff.replace(/^[^+\n].*$|^\+/gm, '') // the added lines
  return (Array.isArray(edits) ? records(edits) : [fields(input)]).reduce((text, edit) => {
    const [old, now] = [textField(edit, 'old_string'), textField(edit, 'new_string')]
    const parts = old === '' ? [] : text.split(old)
    if (parts.length < 2 || parts.length * now.length > LONGEST_NOTE) return `${text}\n${now}`
    return edit.replace_all === true ? parts.join(now) : text.replace(old, () => now)
  }, before)
}

/** Whether a writing tool would add an "@path" mention of a key file. */
export const writesKeyMention = (
  input: unknown,
  cwd: string,
  paths: PcPaths,
  isKey: (file: string) => boolean,
): boolean => {
  const file = paths.resolve(cwd, writtenPath(input))
  const isSmallFile = (sizeOf(file) ?? Number.POSITIVE_INFINITY) <= LONGEST_NOTE
  const before = (isSmallFile && orNull(() => readFileSync(file, 'utf8'))) || ''
  return mentionsKey(textAfter(input, before), [file], paths, isKey, before)
}
