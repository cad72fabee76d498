import { bounded, Stopped } from '../../core'
import type { GateRefusal } from '../launch'
import { DAEMON_GATE_MS } from './daemon-gate'

/** Why an agent must not work in this folder, or null. */
export type FolderGate = (folder: string) => Promise<GateRefusal | null>

/** What the gate says, or a refusal with the note when it cannot tell. */
export const askFolderGate = async (
  gate: FolderGate,
  folder: string,
  signal: AbortSignal,
  cannotTell: string,
): Promise<GateRefusal | null> => {
  try {
    return await bounded(gate(folder), { signal, ms: DAEMON_GATE_MS })
  } catch (error) {
    if (error instanceof Stopped) throw error
    return { state: 'missing', note: cannotTell }
  }
}
