import path from 'node:path'
import { fields } from '@pelmoria/contract'
import type { PcPaths, SecretPaths } from '../../approvals'
import { handoffRecordCommand } from './record-command'
import { HANDOFF_REFUSALS } from './texts'

const READING = ['Read', 'Glob', 'Grep']
const WRITING = ['Write', 'Edit', 'MultiEdit']

/** Whether the agent may use a tool while it writes a handoff note: the file that the call writes, or the refusal. */
type HandoffVerdict = { ok: true; file?: string } | { ok: false; why: string }

/**
 * Nobody watches the agent while it writes the handoff note. So it may only read, write the status and decision
 * documents, and record lessons, one per command.
 */
export const handoffVerdict = (
  tool: string,
  input: unknown,
  cwd: string,
  script: string | null,
  secrets: SecretPaths,
): HandoffVerdict => {
  const { file_path, command } = fields(input)
  const no = (why: string): HandoffVerdict => ({ ok: false, why })
  if (secrets.readsSecret(tool, input, cwd)) return no(HANDOFF_REFUSALS.other(tool))
  if (READING.includes(tool)) return { ok: true }
  if (WRITING.includes(tool)) {
    const file = handoffWritable(file_path, cwd, secrets.paths)
    return file === null ? no(HANDOFF_REFUSALS.write(tool)) : { ok: true, file }
  }
  if (tool === 'Bash') {
    const records = handoffRecordCommand(command, cwd, script, secrets.paths)
    return records ? { ok: true } : no(HANDOFF_REFUSALS.command)
  }
  return no(HANDOFF_REFUSALS.other(tool))
}

/**
 * The real path of the file if it is the status document or a decision document, which may not exist yet; otherwise
 * null.
 */
const handoffWritable = (file: unknown, cwd: string, paths: PcPaths): string | null => {
  if (typeof file !== 'string' || file === '') return null
  const docs = path.join(paths.real(cwd), 'docs')
  const target = paths.real(path.resolve(cwd, file))
  const { dir, name, ext } = path.parse(target)
  const isDecision = dir === path.join(docs, 'superpowers', 'specs') && ext === '.md' && name !== ''
  return target === path.join(docs, 'STATUS.md') || isDecision ? target : null
}
