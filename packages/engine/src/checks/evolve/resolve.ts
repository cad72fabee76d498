import { isUtf8 } from 'node:buffer'
import path from 'node:path'
import { readIfPresent, sha256 } from '../../core'
import { noLink } from '../../lessons'
import { contentProblem } from './content-rules'
import { isCode, isRules, isTarget } from './file-classes'
import { RULE_EDIT_CHARS } from './limits'
import { EVOLVE_COPY as COPY } from './texts'

/** A change as written by the AI, or as edited by the person on a card. */
export interface UncheckedChange {
  file: string
  content?: unknown
  find?: unknown
  replace?: unknown
  base?: unknown
}

/** A valid change, which is also the input of its card. `base` is the hash of the replaced text. */
export type ProposalInput = { file: string; lessons: string[] } & (
  | { kind: 'edit'; find: string; replace: string }
  | { kind: 'write'; base: string | null; content: string }
)

export interface ResolvedChange {
  input: ProposalInput
  /** Null for a new file. */
  current: string | null
  after: string
}

export type Refusal = { ok: false; why: string }

const refuse = (why: string): Refusal => ({ ok: false, why })

const withLineEnds = (text: string, end: string) => text.replace(/\r?\n/g, end)

/** The text after an edit; null if `find` does not occur exactly once. An empty `find` appends. */
export const edited = (current: string | null, find: string, replace: string): string | null => {
  const end = current?.includes('\r\n') ? '\r\n' : '\n'
  const withFinalLineEnd = (text: string) => (text === '' || text.endsWith('\n') ? text : text + end)
  if (find === '')
    return replace.trim() === ''
      ? null
      : withFinalLineEnd(current ?? '') + withFinalLineEnd(withLineEnds(replace, end))
  if (current === null) return null
  const replaceUnique = (old: string, fresh: string) => {
    const at = current.indexOf(old)
    if (at < 0 || at !== current.lastIndexOf(old)) return null
    return current.slice(0, at) + fresh + current.slice(at + old.length)
  }
  return replaceUnique(withLineEnds(find, end), withLineEnds(replace, end)) ?? replaceUnique(find, replace)
}

/** Returns null only if the file is missing. A file that is not readable as text must not be overwritten. */
const currentText = (dir: string, file: string): string | null | Refusal => {
  try {
    const bytes = readIfPresent(path.join(dir, file))
    if (!bytes) return null
    return isUtf8(bytes) ? bytes.toString() : refuse(COPY.unreadable)
  } catch {
    return refuse(COPY.unreadable)
  }
}

interface ResolveOptions {
  lessons?: string[]
  /** The change was checked earlier, so refuse a write if the file has changed since. */
  mustBeUnchanged: boolean
  /** Whether files with code to run may be changed. */
  code: boolean
}

/** Checks a change against the current file. Returns it with the file's text before and after, or why it is refused. */
export const resolve = (
  dir: string,
  { file, content, find, replace, base: givenBase }: UncheckedChange,
  { lessons = [], mustBeUnchanged, code }: ResolveOptions,
): ({ ok: true } & ResolvedChange) | Refusal => {
  if (isCode(file) && !code) return refuse(COPY.needsCard)
  if (!isCode(file) && !isTarget(file)) return refuse(COPY.badTarget)
  if (!noLink(dir, file)) return refuse(COPY.link)
  const current = currentText(dir, file)
  if (current !== null && typeof current !== 'string') return current
  const validated = (input: ProposalInput, after: string) => {
    const problem = contentProblem(dir, file, after, current)
    return problem ? refuse(problem) : { ok: true as const, input, current, after }
  }

  if (isRules(file) || (isCode(file) && typeof find === 'string')) {
    if (typeof find !== 'string' || typeof replace !== 'string') return refuse(COPY.empty)
    const big = replace.length > RULE_EDIT_CHARS || find.length > 2 * RULE_EDIT_CHARS
    if (isRules(file) && big) return refuse(COPY.ruleBig)
    const after = edited(current, find, replace)
    return after === null
      ? refuse(COPY.changed)
      : validated({ kind: 'edit', file, find, replace, lessons }, after)
  }

  if (typeof content !== 'string') return refuse(COPY.empty)
  const base = current === null ? null : sha256(current)
  if (mustBeUnchanged && base !== (typeof givenBase === 'string' ? givenBase : null))
    return refuse(COPY.changed)
  const after = current?.includes('\r\n') ? withLineEnds(content, '\r\n') : content
  return validated({ kind: 'write', file, base, content, lessons }, after)
}
