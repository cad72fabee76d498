// A program that stores a token in the vault of a data folder, and is killed before the n-th change of a file. If the
// folder contains a file "keys", the token gets that file too.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import path from 'node:path'
import { openDb, Settings, systemClock } from '../src/core'
import { createVaultStore } from '../src/vault/vault-store'
import { testSealer } from './test-sealer'

const [dataDir = '', step] = process.argv.slice(2)
const settings = new Settings(openDb(path.join(dataDir, 'engine.db')))
const store = createVaultStore({ dataDir, settings, clock: systemClock, sealer: testSealer(), log: () => {} })

let left = Number(step)
const dieBefore = (owner: object, name: string) => {
  const original = Reflect.get(owner, name)
  Reflect.set(owner, name, (...args: unknown[]) => {
    if (left-- === 0) process.kill(process.pid, 'SIGKILL')
    return original.apply(owner, args)
  })
}
for (const name of ['mkdirSync', 'writeFileSync', 'fsyncSync', 'renameSync']) dieBefore(fs, name)
syncBuiltinESMExports()
dieBefore(settings, 'set')

const file = path.join(dataDir, 'keys')
store.put({
  name: 'new',
  kind: 'token',
  fields: [
    { name: 'KEY', type: 'text', value: 'a new value' },
    ...(fs.existsSync(file) ? [{ name: 'KEYS', type: 'file' as const, value: file }] : []),
  ],
})
