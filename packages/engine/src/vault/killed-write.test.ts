/*
 * Runs a vault write in a child process that is killed at a given step, then checks that the vault
 * still opens with either the old or the new content. Each round prepares a fresh temp vault,
 * passes the step number to the child and raises it until the child exits with code 0. The
 * distinct states seen on the way must match the expected list, in order.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { loginInput, SITE, tempVault } from '../../testing/temp-vault'
import { testProgram } from '../../testing/test-program'
import { testSealer } from '../../testing/test-sealer'
import { runProcess } from '../process'
import { decryptBody, emptyBody, encryptBody } from './vault-body'

type TempVault = ReturnType<typeof tempVault>

const withGrant = ({ store }: TempVault) => {
  store.put(loginInput('old'))
  store.addGrant('old', { kind: 'fill', origin: SITE, fields: ['password'] })
}
/** Writes the vault as an older version did, with a large file in the body. */
const withLargeFile = ({ store, dataDir, keyFile, bodyFile }: TempVault) => {
  // 40,000 base64 characters decode to 30,000 bytes without padding, so encoding them again gives
  // the same string. The length is above the 16,384 at which a file field counts as large.
  const value = 'x'.repeat(40_000)
  const source = path.join(dataDir, 'keys')
  writeFileSync(source, value, 'base64')
  store.put({ name: 'old', kind: 'token', fields: [{ name: 'KEYS', type: 'file', value: source }] })
  const key = Buffer.from(testSealer().open(Buffer.from(readFileSync(keyFile, 'utf8'), 'base64')), 'base64')
  const body = decryptBody(key, readFileSync(bodyFile)) ?? emptyBody()
  for (const item of body.items) item.fields = [{ name: 'KEYS', type: 'file', secret: true, value }]
  writeFileSync(bodyFile, encryptBody(key, body))
}
const ofAnotherPc = ({ reopen }: TempVault) => reopen(testSealer('another-pc')).put(loginInput('old'))

test.each([
  ['no vault', () => {}, ['ok', 'ok new:0']],
  ['a vault', withGrant, ['ok old:1', 'ok old:1 new:0']],
  ['an older vault with a large file', withLargeFile, ['ok old:0', 'ok old:0 new:0']],
  ["another PC's vault", ofAnotherPc, ['foreign', 'ok', 'ok new:0']],
])(
  'killed at every step of a write to %s, it opens with the old or the new content',
  async (_, prepare, contents) => {
    const program = await testProgram('killed-vault-write.ts')
    const seen: string[] = []
    // The round that ends with code 0 is still checked in full, because `finished` is read only
    // when the next round would begin.
    for (let step = 0, finished = false; !finished; step++) {
      const vault = tempVault()
      prepare(vault)
      const { code, stderr } = await runProcess(process.execPath, [program, vault.dataDir, String(step)])
      expect(stderr).toBe('')
      finished = code === 0

      const store = vault.reopen()
      store.cleanTmp()
      const { state, secrets } = store.list()
      // A state such as `ok old:1 new:0` means an open vault where `old` has one grant and `new`
      // has none.
      seen.push([state, ...secrets.map(({ name, grants }) => `${name}:${grants.length}`)].join(' '))
      // A large file that is missing or cannot be decrypted reads as an empty string, so an empty
      // value here would reveal a body that refers to a lost file.
      expect(store.secretValues()?.filter(({ value }) => !value) ?? []).toEqual([])
      const files = existsSync(vault.folder) ? readdirSync(vault.folder, { recursive: true }) : []
      expect(files.filter((name) => String(name).endsWith('.tmp'))).toEqual([])
      expect(store.put(loginInput('later')).name).toBe('later')
    }
    // A Set keeps the order of first appearance, so this also fails if old content shows up only
    // after new content.
    expect([...new Set(seen)]).toEqual(contents)
  },
  90_000,
)
