import { fields, records, text } from '@pelmoria/contract'
import type { GateRefusal } from '../launch'
import { type ConfigOwners, codexOnlyFile, geminiOnlyFile } from './config-files'
import { CODEX_GATE_COPY, GEMINI_GATE_COPY } from './texts'

interface WiringFault {
  refusal: GateRefusal
  /** A connection that is not the application's, which may be left over from an earlier install. */
  foreign?: true
}

/**
 * What is wrong with an agent's connections to the team network, by the daemon's answer about the configuration files of
 * both agents. What concerns only the other agent does not count.
 */
export const wiringFault = (
  answer: unknown,
  agent: 'codex' | 'gemini',
  owners: ConfigOwners,
): WiringFault | null => {
  const copy = agent === 'gemini' ? GEMINI_GATE_COPY : CODEX_GATE_COPY
  const othersOnly = agent === 'gemini' ? codexOnlyFile : geminiOnlyFile
  const refused = (note: string): WiringFault => ({ refusal: { state: 'missing', note } })

  const { unreadable, entries } = fields(answer)
  if (!Array.isArray(unreadable) || !Array.isArray(entries)) return refused(copy.rewire)

  const unread = unreadable.filter((file) => typeof file !== 'string' || !othersOnly(file, owners))
  if (unread.length > 0) return refused(copy.unreadable(String(unread[0])))

  const other = agent === 'gemini' ? 'codex' : 'gemini'
  const foreign = records(entries).find((entry) => entry.agent !== other && entry.ours !== true)
  if (!foreign) return null
  const file = text(foreign.file)
  const command = text(foreign.command)
  return { ...refused(file && command ? copy.foreign(file, command) : copy.rewire), foreign: true }
}
