import { fields, text } from '@pelmoria/contract'
import type { GateRefusal } from '../launch'
import { isAtLeast } from '../versions'
import { GEMINI_GATE_COPY, UNKNOWN_VERSION } from './texts'

const GEMINI_MIN_CLI = '0.59.0'

/** Refuses a `gemini` program that is too old, by the version that it reports at its start. */
export const geminiVersionGate = (agentInfo: unknown): GateRefusal | null => {
  const version = /^\d+\.\d+\.\d+/.exec(text(fields(agentInfo).version) ?? '')?.[0]
  if (isAtLeast(version, GEMINI_MIN_CLI)) return null
  return { state: 'old', note: GEMINI_GATE_COPY.old(version ?? UNKNOWN_VERSION, GEMINI_MIN_CLI) }
}
