// Turns the AI's answer into valid proposals.
import { fields } from '@pelmoria/contract'
import type { PendingLesson } from '../../lessons'
import { type ProposalInput, type ResolvedChange, resolve } from './resolve'

/** A single lesson may be an accident, so a change needs at least this many. */
export const MIN_LESSONS = 2

/** One change as written by the AI. */
interface ProposalDraft {
  title: string
  why: string
  file: string
  lessons: string[]
  content?: string
  find?: string
  replace?: string
}

export interface Proposal extends ResolvedChange {
  draft: ProposalDraft
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

const draftOf = (entry: unknown): ProposalDraft => {
  const { title, why, file, lessons, content, find, replace } = fields(entry)
  return {
    title: trimmed(title),
    why: trimmed(why),
    file: trimmed(file),
    lessons: Array.isArray(lessons) ? lessons.filter((name) => typeof name === 'string') : [],
    ...(typeof content === 'string' && { content }),
    ...(typeof find === 'string' && typeof replace === 'string' && { find, replace }),
  }
}

/** Reads up to the answer's last fence, since a skill in the JSON may contain fences itself. */
const jsonOf = (answer: string): unknown => {
  const fenced = /^```[^\n]*\n(.*)```/ms.exec(answer)?.[1] ?? ''
  for (const text of [fenced, answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1)]) {
    try {
      return JSON.parse(text)
    } catch {
      // Try the next candidate.
    }
  }
}

/** The changes that the AI proposes, without incomplete ones. */
export const parseDraft = (answer: string): ProposalDraft[] => {
  const { changes } = fields(jsonOf(answer))
  if (!Array.isArray(changes)) return []
  return changes
    .map(draftOf)
    .filter(({ title, file, content, find }) => title && file && (content || find !== undefined))
}

/** Two changes with the same key conflict. An append returns null, since it conflicts with nothing. */
const conflictKey = (input: ProposalInput): string | null => {
  if (input.kind === 'write') return input.file
  return input.find === '' ? null : `${input.file}\n${input.find}`
}

/** The drafts that name enough lessons, pass every rule, change something and do not conflict with an earlier one. */
export const proposals = (
  dir: string,
  drafts: ProposalDraft[],
  pending: readonly PendingLesson[],
): Proposal[] => {
  const known = new Set(pending.map(({ name }) => name))
  const taken = new Set<string>()
  return drafts.flatMap((draft) => {
    const lessons = [...new Set(draft.lessons)].filter((name) => known.has(name))
    if (lessons.length < MIN_LESSONS) return []
    const resolved = resolve(dir, draft, { lessons, mustBeUnchanged: false, code: true })
    if (!resolved.ok || resolved.after === resolved.current) return []
    const slot = conflictKey(resolved.input)
    if (slot !== null && taken.has(slot)) return []
    if (slot !== null) taken.add(slot)
    return { ...resolved, draft: { ...draft, lessons } }
  })
}
