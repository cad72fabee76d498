import { readdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import { ChatWitness } from './chat-witness'
import { grantOperations } from './grant-operations'
import { itemOperations } from './item-operations'
import { loginOperations } from './login-operations'
import { removeLeftCopies } from './run-copy'
import type { StoreParts } from './store-parts'
import { VaultFiles, type VaultFilesDeps } from './vault-files'

/** The only access to the secrets. Each operation is synchronous from its read to its write, so no locks are needed. */
export const createVaultStore = (deps: VaultFilesDeps) => {
  const files = new VaultFiles(deps)
  const parts: StoreParts = {
    files,
    witness: new ChatWitness(deps.settings),
    clock: deps.clock,
    log: (kind, detail) => deps.log(kind, null, detail),
  }
  const items = itemOperations(parts)
  const tmpDir = path.join(files.folder, 'tmp')

  return {
    ...items,
    ...grantOperations(parts),
    ...loginOperations(parts, items),
    /** The temporary folder of runs with secrets. */
    tmpDir,
    hasKey: () => files.hasKey(),
    /** Unlocks the keychain on first use. Await this before the first write to a vault. Never rejects. */
    ready: () => files.ready(),
    /** Whether an older copy of the vault was found since the last call. */
    takeRollback: () => files.takeRollback(),

    /** Removes what remains after a crash: copies of scripts, the temporary folder and unfinished writes. */
    cleanTmp(): void {
      removeLeftCopies(tmpDir)
      try {
        const names = readdirSync(files.folder, { recursive: true, encoding: 'utf8' })
        for (const name of names.filter((one) => one === 'tmp' || one.endsWith('.tmp'))) {
          rmSync(path.join(files.folder, name), { recursive: true, force: true })
        }
      } catch {
        // Ignore a failure: there is no vault yet, or its folder cannot be changed.
      }
    },
  }
}

export type VaultStore = ReturnType<typeof createVaultStore>
