import { fields } from '@pelmoria/contract'
import { Stopped } from '../../core'
import type { GateRefusal } from '../launch'
import { CODEX_GATE_COPY } from './texts'

/** Refuses Codex on Windows while it has no sandbox for its commands. Asks the running app server. */
export const sandboxGate = async (
  request: (method: string, params?: unknown) => Promise<unknown>,
  platform = process.platform,
): Promise<GateRefusal | null> => {
  if (platform !== 'win32') return null
  try {
    const { status } = fields(await request('windowsSandbox/readiness'))
    return status === 'ready' ? null : { state: 'missing', note: CODEX_GATE_COPY.sandbox }
  } catch (error) {
    if (error instanceof Stopped) throw error
    return { state: 'missing', note: CODEX_GATE_COPY.sandboxUnknown }
  }
}
