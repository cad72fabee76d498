import { bounded, Stopped } from '../../core'
import type { GateRefusal } from '../launch'
import { DAEMON_GATE_MS } from './daemon-gate'

/** Returns the reason why an agent must not work in this folder, or null. */
export type FolderGate = (folder: string) => Promise<GateRefusal | null>

/** The gate's answer, or a refusal with `failedNote` if the gate fails. */
export const askFolderGate = async (
  gate: FolderGate,
  folder: string,
  signal: AbortSignal,
  failedNote: string,
): Promise<GateRefusal | null> => {
  try {
    return await bounded(gate(folder), { signal, ms: DAEMON_GATE_MS })
  } catch (error) {
    if (error instanceof Stopped) throw error
    return { state: 'missing', note: failedNote }
  }
}
