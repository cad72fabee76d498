import path from 'node:path'
import { fields } from '@pelmoria/contract'
import type { PcPaths, SecretPaths } from '../../approvals'
import { handoffRecordCommand } from './record-command'
import { HANDOFF_REFUSALS } from './texts'

const READING = ['Read', 'Glob', 'Grep']
const WRITING = ['Write', 'Edit', 'MultiEdit']

/** Whether the agent that writes a handoff note may use a tool: the file that it then writes, or why not. */
type HandoffVerdict = { ok: true; file?: string } | { ok: false; why: string }

/** Nobody watches that turn, so it may only read, update two kinds of documents and record one lesson. */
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

/** The file without links when it is the status document or a decision document; it need not exist yet. */
const handoffWritable = (file: unknown, cwd: string, paths: PcPaths): string | null => {
  if (typeof file !== 'string' || file === '') return null
  const docs = path.join(paths.real(cwd), 'docs')
  const target = paths.real(path.resolve(cwd, file))
  const { dir, name, ext } = path.parse(target)
  const decides = dir === path.join(docs, 'superpowers', 'specs') && ext === '.md' && name !== ''
  return target === path.join(docs, 'STATUS.md') || decides ? target : null
}
