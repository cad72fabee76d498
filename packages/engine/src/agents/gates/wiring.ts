import { fields, records, text } from '@pelmoria/contract'
import type { GateRefusal } from '../launch'
import { type ConfigOwners, codexOnlyFile, geminiOnlyFile } from './config-files'
import { CODEX_GATE_COPY, GEMINI_GATE_COPY } from './texts'

interface WiringFault {
  refusal: GateRefusal
  /** The connection does not belong to the application. It may be left over from an earlier installation. */
  foreign?: true
}

/**
 * The fault in an agent's connections to the team network. `answer` is the daemon's report on the configuration files
 * of both agents; faults of the other agent are ignored.
 */
export const wiringFault = (
  answer: unknown,
  agent: 'codex' | 'gemini',
  owners: ConfigOwners,
): WiringFault | null => {
  const copy = agent === 'gemini' ? GEMINI_GATE_COPY : CODEX_GATE_COPY
  const isOthersFile = agent === 'gemini' ? codexOnlyFile : geminiOnlyFile
  const refused = (note: string): WiringFault => ({ refusal: { state: 'missing', note } })

  const { unreadable, entries } = fields(answer)
  if (!Array.isArray(unreadable) || !Array.isArray(entries)) return refused(copy.rewire)

  const unread = unreadable.filter((file) => typeof file !== 'string' || !isOthersFile(file, owners))
  if (unread.length > 0) return refused(copy.unreadable(String(unread[0])))

  const other = agent === 'gemini' ? 'codex' : 'gemini'
  const foreign = records(entries).find((entry) => entry.agent !== other && entry.ours !== true)
  if (!foreign) return null
  const file = text(foreign.file)
  const command = text(foreign.command)
  return { ...refused(file && command ? copy.foreign(file, command) : copy.rewire), foreign: true }
}
