import { existsSync, readdirSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { loginInput, SITE, tempVault } from '../../testing/temp-vault'
import { testSealer } from '../../testing/test-sealer'
import { runProcess } from '../process'

type TempVault = ReturnType<typeof tempVault>

const buildProgram = async (): Promise<string> => {
  const outfile = path.join(tempFolder(), 'write.cjs')
  const sqlite = createRequire(import.meta.url).resolve('better-sqlite3')
  await build({
    entryPoints: [fileURLToPath(new URL('../../testing/killed-vault-write.ts', import.meta.url))],
    outfile,
    bundle: true,
    platform: 'node',
    alias: { 'better-sqlite3': sqlite },
    external: [sqlite],
  })
  return outfile
}

const withGrant = ({ store }: TempVault) => {
  store.put(loginInput('old'))
  store.addGrant('old', { kind: 'fill', origin: SITE, fields: ['password'] })
}
const ofAnotherPc = ({ reopen }: TempVault) => reopen(testSealer('another-pc')).put(loginInput('old'))

test.each([
  ['no vault', () => {}, ['ok', 'ok new:0']],
  ['a vault', withGrant, ['ok old:1', 'ok old:1 new:0']],
  ["another PC's vault", ofAnotherPc, ['foreign', 'ok', 'ok new:0']],
])(
  'killed at every step of a write to %s, it opens with the old or the new content',
  async (_, prepare, contents) => {
    const program = await buildProgram()
    const seen: string[] = []
    for (let step = 0, finished = false; !finished; step++) {
      const vault = tempVault()
      prepare(vault)
      const { code, stderr } = await runProcess(process.execPath, [program, vault.dataDir, String(step)])
      expect(stderr).toBe('')
      finished = code === 0

      const store = vault.reopen()
      store.cleanTmp()
      const { state, secrets } = store.list()
      seen.push([state, ...secrets.map(({ name, grants }) => `${name}:${grants.length}`)].join(' '))
      const files = existsSync(vault.folder) ? readdirSync(vault.folder) : []
      expect(files.filter((name) => name.endsWith('.tmp'))).toEqual([])
      expect(store.put(loginInput('later')).name).toBe('later')
    }
    expect([...new Set(seen)]).toEqual(contents)
  },
  90_000,
)
