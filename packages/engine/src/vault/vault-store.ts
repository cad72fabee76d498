import { readdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import { ChatWitness } from './chat-witness'
import { grantOperations } from './grant-operations'
import { itemOperations } from './item-operations'
import { loginOperations } from './login-operations'
import { removeLeftCopies } from './run-copy'
import type { StoreParts } from './store-parts'
import { VaultFiles, type VaultFilesDeps } from './vault-files'

/** The only way to the secrets. Each operation is synchronous from its read to its write, so none needs a lock. */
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
    /** The scratch folder of runs with secrets. */
    tmpDir,
    hasKey: () => files.hasKey(),
    /** Reaches the keychain on its first use. Await it before what may be the vault's first write. Never rejects. */
    ready: () => files.ready(),
    takeRollback: () => files.takeRollback(),

    /** Removes what a killed engine left: copies of scripts, the scratch folder and unfinished writes. */
    cleanTmp(): void {
      removeLeftCopies(tmpDir)
      try {
        const names = readdirSync(files.folder, { recursive: true, encoding: 'utf8' })
        for (const name of names.filter((one) => one === 'tmp' || one.endsWith('.tmp'))) {
          rmSync(path.join(files.folder, name), { recursive: true, force: true })
        }
      } catch {
        // There is no vault yet, or its folder cannot be changed; the engine starts all the same.
      }
    },
  }
}

export type VaultStore = ReturnType<typeof createVaultStore>
