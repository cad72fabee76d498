import { chmodSync } from 'node:fs'
import path from 'node:path'
import { fields } from '@pelmoria/contract'
import { writeIn } from '../../lessons'
import { appliedNote, createsClaudeMd } from './describe'
import { AGENTS_IMPORT, CLAUDE_MD, isCode } from './file-classes'
import type { Proposal } from './proposals'
import { type Refusal, type ResolvedChange, resolve } from './resolve'

const writeChange = (dir: string, { input: { file }, current, after }: ResolvedChange): void => {
  writeIn(dir, file, after)
  if (current === null && isCode(file) && after.startsWith('#!')) chmodSync(path.join(dir, file), 0o755)
  if (createsClaudeMd(dir, file)) writeIn(dir, CLAUDE_MD, `${AGENTS_IMPORT}\n`)
}

/**
 * Writes the change of an approved card. Checks it again first: the person may have edited it, or the file may have
 * changed.
 */
export const apply = (dir: string, input: unknown): { ok: true; file: string } | Refusal => {
  const decided = fields(input)
  const file = typeof decided.file === 'string' ? decided.file : ''
  const resolved = resolve(dir, { ...decided, file }, { mustBeUnchanged: true, code: true })
  if (!resolved.ok) return resolved
  writeChange(dir, resolved)
  return { ok: true, file }
}

/** Checks the proposed change again, then writes it to a rule or skill file without asking the person. */
export const applyNow = (
  dir: string,
  project: string,
  { draft, input }: Proposal,
): { ok: true; file: string; note: string } | Refusal => {
  const resolved = resolve(dir, input, { mustBeUnchanged: true, code: false })
  if (!resolved.ok) return resolved
  const note = appliedNote(dir, project, { ...resolved, draft })
  writeChange(dir, resolved)
  return { ok: true, file: input.file, note }
}
