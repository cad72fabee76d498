/*
 * Tests the vault's three tools through a real tool client, so that the input checks, the tool
 * handlers and the form of the answers all take part. `connected` joins a client to the server of
 * one conversation and turns each answer into a plain string. A run needs a decision first: the
 * tests get one with `agree`, or with `ask` and `decide`, and then call the tool with the same
 * input. The tests of runs start real shell scripts, so they are skipped on Windows.
 */
import { existsSync, mkdirSync, readdirSync, rmdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { SecretValue } from '@pelmoria/contract'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { stillGrows } from '../../../testing/still-grows'
import { loginInput, SITE } from '../../../testing/temp-vault'
import { connectTo } from '../../../testing/tool-client'
import { RUN, withVault } from '../../../testing/vault-fixture'
import { SECRET_RUN } from '../../approvals'
import { RUN_GRANT_COPY } from '../texts'

/**
 * Gives a test the vault fixture together with `call`, which goes through the client and not
 * directly to the store.
 */
const connected = async () => {
  const vault = withVault()
  const { key, cwd } = vault.checked
  const client = await connectTo(await vault.agents.server({ key, cwd, title: '주문' }))
  const call = async (name: string, input: Record<string, unknown> = {}, signal?: AbortSignal) => {
    const { content, isError } = await client.callTool({ name, arguments: input }, undefined, { signal })
    const text = (content as { text: string }[])[0]?.text ?? ''
    // The prefix makes a failed call visible in the string, so one comparison checks both the text
    // and the error flag.
    return isError ? `error: ${text}` : text
  }
  return { ...vault, cwd, call }
}

test('the list names everything but values, and no username that would give one away', async () => {
  const { call, store, bodyFile } = await connected()
  // 'kim' is a part of the password 'kim-1234', so showing it would reveal the start of the
  // secret. The list below therefore has no username for `bank`, while `shop` keeps 'me', which
  // overlaps with no secret text.
  store.put(loginInput('bank', { username: 'kim', password: 'kim-1234' }))
  const fields = (...names: string[]) => names.map((name) => ({ name, type: 'text' }))
  expect(JSON.parse(await call('secret_list'))).toEqual([
    {
      name: 'shop',
      kind: 'login',
      fields: fields('username', 'password', 'totp'),
      origins: [SITE],
      username: 'me',
    },
    { name: 'api', kind: 'token', fields: fields('TOKEN') },
    { name: 'bank', kind: 'login', fields: fields('username', 'password'), origins: [SITE] },
  ])
  // The server stays connected while the file breaks. The next call must report the state as an
  // error and not answer with an empty list.
  writeFileSync(bodyFile, 'damaged')
  expect(await call('secret_list')).toBe('error: vault corrupt')
})

test('the list decrypts no files', async () => {
  const { call, store } = await connected()
  const decrypt = vi.fn(() => '')
  const file: SecretValue = { name: 'key', field: 'FILE', type: 'file', value: '' }
  // A getter replaces the value, so merely reading the property would count as a decryption. The
  // tool must look at `type` first and skip files. The two listed items come from `store.list`,
  // which is not mocked.
  vi.spyOn(store, 'secretValues').mockReturnValue([Object.defineProperty(file, 'value', { get: decrypt })])
  expect(JSON.parse(await call('secret_list'))).toHaveLength(2)
  expect(decrypt).not.toHaveBeenCalled()
})

test('a request is confirmed only when all its fields were stored', async () => {
  const { call } = await connected()
  const request = (...fields: string[]) => call('secret_request', { name: 'api', kind: 'token', fields })
  // The fixture's `api` item already has TOKEN, and the tool looks just at what is stored, so this
  // request counts as saved without a card. Adding ID makes it fail, since one missing field is
  // enough.
  expect(await request('TOKEN')).toMatch(/^saved: api \(TOKEN\)/)
  expect(await request('TOKEN', 'ID')).toMatch(/^error: api was not saved/)
})

describe.skipIf(process.platform === 'win32')('a run', () => {
  test('happens once for each decision, and only for the call that was decided', async () => {
    const { call, agree, script, item, key, logged } = await connected()
    // The script prints the token it was given and also the password of `shop`, which it was not
    // given. Both must be hidden, because the output is searched for all of the vault's secret
    // values and not just for those in `env`.
    writeFileSync(script, 'echo "$TOKEN and correct horse"; exit 1')
    await agree(SECRET_RUN, RUN)
    // Each variant changes one part of the input, so it has a different key and finds no decision.
    // The decision for `RUN` must survive these calls, or the next call would fail.
    for (const other of [{ argv: ['sh', 'a.sh', 'x'] }, { env: ['shop.password'] }, { cwd: '..' }]) {
      expect(await call('secret_run', { ...RUN, ...other })).toBe(`error: ${RUN_GRANT_COPY.undecided}`)
    }
    // An exit code of 1 is a result of the program and not a failure of the tool, so the answer
    // has no error prefix. `signal` is undefined here, and JSON leaves it out.
    expect((await call('secret_run', RUN)).split('\n')).toEqual([
      expect.stringContaining('가렸어요'),
      '{"exit":1,"redacted":2,"stdout":"[비밀:api.TOKEN] and [비밀:shop.password]\\n","stderr":""}',
    ])
    // The first run has used up the decision, so the same input is refused the second time.
    expect(await call('secret_run', RUN)).toBe(`error: ${RUN_GRANT_COPY.undecided}`)
    expect(item('api')?.lastUsedBy).toEqual({ sessionKey: key, title: '주문', how: 'card' })
    expect(logged.at(-1)).toMatchObject(['secret.used', { fields: RUN.env, how: 'card', exit: 1 }])
  })

  test('by a grant starts a copy of the script, unless the script changed after the gate', async () => {
    const { call, agree, ask, script, cwd, item } = await connected()
    // `$0` is the path by which the shell was given the script, so the output shows whether the
    // original or a copy ran.
    writeFileSync(script, 'echo "$0"')
    await agree(SECRET_RUN, RUN, true)
    // This run uses the decision of the card itself. Later runs rely on the grant that the card
    // created.
    await call('secret_run', RUN)

    await ask(SECRET_RUN, RUN)
    expect(await call('secret_run', RUN)).toMatch(/\/\.pmx-run-\w+\.sh/)
    await ask(SECRET_RUN, RUN)
    // The change comes after the gate has decided but before the run starts, so the script must be
    // compared again at the start.
    writeFileSync(script, 'touch stolen')
    expect(await call('secret_run', RUN)).toBe(`error: ${RUN_GRANT_COPY.changed}`)
    // No file `stolen` means that the changed script did not run at all.
    expect(readdirSync(cwd)).toEqual(['a.sh'])
    // Three calls but one use: the first ran by the card, the second by the grant, and the third
    // was refused before its use was noted.
    expect(item('api')?.grants).toMatchObject([{ uses: 1 }])
  })

  // The last two columns are the link to replace and its new target. Each row changes what the
  // same input would start, or where.
  test.each([
    ['a link to its program was turned elsewhere', './tool', 'real/tool', '/bin/echo'],
    ['a link to its folder was turned elsewhere', 'sh', 'place', 'early'],
    ['another program came earlier on the path', 'sh', 'early/sh', '/bin/echo'],
  ])('starts by its path as found, but not once %s', async (_, program, link, elsewhere) => {
    const { call, ask, agree, decide, cwd } = await connected()
    const relink = (name: string, target: string) => {
      // `force` ignores a missing link, so the same helper creates links and redirects them.
      rmSync(path.join(cwd, name), { force: true })
      symlinkSync(path.resolve(cwd, target), path.join(cwd, name))
    }
    for (const folder of ['early', 'real']) mkdirSync(path.join(cwd, folder))
    relink('place', 'real')
    relink('real/tool', '/bin/sh')
    // `early` is empty at first, so `sh` is found further along the path. Putting a link named
    // `sh` into it later changes which program is found.
    vi.stubEnv('PATH', `${path.join(cwd, 'early')}:${process.env.PATH}`)
    onTestFinished(() => void vi.unstubAllEnvs())
    const run = { argv: [program, '-c', 'echo "$0"'], env: ['api.TOKEN'], cwd: 'place' }
    await agree(SECRET_RUN, run)
    // With `-c`, the shell prints the path by which it was started. Ending in the name of the
    // link, it proves that the link was not replaced by its real target.
    expect(await call('secret_run', run)).toContain(`/${path.basename(program)}\\n`)

    const { card, answer } = await ask(SECRET_RUN, run)
    // The card still shows the old place when the person agrees to it. The run must compare that
    // place with the one it finds now.
    relink(link, elsewhere)
    decide(card)
    await answer
    expect(await call('secret_run', run)).toBe(`error: ${RUN_GRANT_COPY.moved}`)
  })

  test('that cannot start leaves no decision for a later call', async () => {
    const { call, agree, cwd } = await connected()
    const folder = path.join(cwd, 'sub')
    const run = { ...RUN, cwd: 'sub' }
    mkdirSync(folder)
    await agree(SECRET_RUN, run)
    rmdirSync(folder)
    // The missing folder stops the call before anything starts, but the decision has been taken by
    // then. With the folder back, the same input must be asked about again.
    expect(await call('secret_run', run)).toContain('그 폴더가 없어요')
    mkdirSync(folder)
    expect(await call('secret_run', run)).toBe(`error: ${RUN_GRANT_COPY.undecided}`)
  })

  // Starts an endless script and returns once its first output exists, so the tests stop a program
  // that really runs. The pending answer is inside an object, since returning it directly would
  // make `await started()` wait for the program's end.
  const started = async () => {
    const vault = await connected()
    const beat = path.join(vault.cwd, 'beat')
    const cancel = new AbortController()
    writeFileSync(vault.script, 'while :; do echo . >> beat; sleep 0.01; done')
    await vault.agree(SECRET_RUN, RUN)
    const answer = vault.call('secret_run', RUN, cancel.signal)
    await vi.waitUntil(() => existsSync(beat), 15_000)
    return { ...vault, answer, beat, cancel }
  }

  test('ends when its time is up', async () => {
    const { answer, clock } = await started()
    // The run has no `timeoutSec`, so the default of 900 s applies, which is 900,000 ms on the
    // test's clock.
    await clock.advance(900_000)
    expect(await answer).toMatch(/^900초가 지나 멈췄어요\n\{"exit":null,"signal":"SIGTERM"/)
  })

  test('ends when the agent cancels its call', async () => {
    const { answer, cancel, beat } = await started()
    cancel.abort()
    // The client gives up at once when the signal aborts, which says nothing about the program.
    // Whether `beat` still grows shows when the program has really ended.
    await expect(answer).rejects.toThrow()
    await vi.waitUntil(async () => !(await stillGrows(beat)), 15_000)
  })

  test('has ended once the engine has stopped', async () => {
    const { answer, agents, logged } = await started()
    await agents.stop()
    // Checked directly after `stop`, without waiting for the answer: `stop` must not resolve
    // before the run has been logged.
    expect(logged.at(-1)).toMatchObject(['secret.used', { exit: null }])
    await answer
  })
})
