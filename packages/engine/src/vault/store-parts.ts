import type { Clock } from '../core'
import type { ChatWitness } from './chat-witness'
import type { VaultFiles } from './vault-files'

/** What the three groups of the store's operations share. */
export interface StoreParts {
  files: VaultFiles
  witness: ChatWitness
  clock: Pick<Clock, 'now'>
  /** A row never holds a value. */
  log(kind: string, detail: object): void
}
