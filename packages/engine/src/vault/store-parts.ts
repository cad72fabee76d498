import type { Clock } from '../core'
import type { ChatWitness } from './chat-witness'
import type { VaultFiles } from './vault-files'

/** What all operations of the vault store share. */
export interface StoreParts {
  files: VaultFiles
  /** Knows which chat grants were created on this PC; others do not count. */
  witness: ChatWitness
  clock: Pick<Clock, 'now'>
  /** Never pass a secret value in `detail`. */
  log(kind: string, detail: object): void
}
