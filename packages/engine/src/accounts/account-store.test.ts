/*
 * Checks how the account store labels, renews, selects and removes logins, and when the account
 * methods report a login as free. Each test has its own database, clock and folders, so none
 * depends on another. Most go through `setUp`; those that need a particular identity or platform
 * build an `AccountStore` themselves. The time comes from a fake clock, which lets the tests
 * compare the ends of limits exactly.
 */
import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempAccounts, writeLogin } from '../../testing/logins'
import { tempDb, tempFolder } from '../../testing/temp-db'
import { Settings } from '../core'
import { AccountStore } from './account-store'
import { accountMethods } from './methods'

/**
 * The returned `add` writes a login folder for the name, hands it to the store and gives back only
 * the new id. `db` and `clock` are the store's own, so a test can change what it reads.
 */
const setUp = () => {
  const [db, clock] = [tempDb(), new FakeClock()]
  const accounts = tempAccounts(db, clock)
  return { db, clock, accounts, add: async (name: string) => (await accounts.add(writeLogin(name))).id }
}

test('a new login takes the first free label, the 27th "A1"', async () => {
  const { accounts, add } = setUp()
  // These take A to Z. Removing the second frees B, which the next login gets; the one after that
  // finds no single letter left.
  for (let i = 0; i < 26; i++) await add(`person${i}`)
  const second = accounts.rows()[1]
  await accounts.remove(second?.id ?? '')
  expect(existsSync(second?.dir ?? '')).toBe(false)
  expect(accounts.label(await add('late'))).toBe('B')
  expect(accounts.label(await add('later'))).toBe('A1')
  // The rows are sorted by label as text, not by age, so A1 comes before B.
  expect(
    accounts
      .rows()
      .map(({ label }) => label)
      .slice(0, 3),
  ).toEqual(['A', 'A1', 'B'])
  // A removed login keeps its label for lookups, even though a new one now has the same. An id
  // that never existed is returned as it is, while `dirOf` throws.
  expect(accounts.label(second?.id ?? '')).toBe('B')
  expect(accounts.label('gone')).toBe('gone')
  expect(() => accounts.dirOf('gone')).toThrow('unknown account gone')
})

test('a login that is added again is renewed, whatever the letter case of its address', async () => {
  const { accounts, add, clock } = setUp()
  const id = await add('ann')
  accounts.markNeedsCheck(id)
  accounts.markLimited(id, clock.now() + 1000)
  const file = join(accounts.dirOf(id), '.credentials.json')
  // Adds an entry next to the login itself, to see that a renewal replaces `claudeAiOauth` and
  // leaves the rest of the file.
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), mcpOAuth: { notes: 1 } }))
  const folder = writeLogin('ANN')
  // The id and label stay, while both marks set above are gone: the status is standby again and
  // there is no limit.
  expect(await accounts.add(folder)).toEqual({
    id,
    label: 'A',
    emailMasked: 'an***@example.com',
    status: 'standby',
    limitedUntil: null,
    usagePct: null,
  })
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    claudeAiOauth: { accessToken: 'ANN' },
    mcpOAuth: { notes: 1 }, // a sign-in to a tool server
  })
  // The mask covers the rights of the group and of others; none may be set.
  expect(statSync(accounts.dirOf(id)).mode & 0o077).toBe(0)
  // The login is moved, not copied, so the added folder no longer holds its credentials.
  expect(existsSync(join(folder, '.credentials.json'))).toBe(false)
})

test('the subscriptions of a person and of their company are two logins, also under one address', async () => {
  const [db, clock, root] = [tempDb(), new FakeClock(), join(tempFolder(), 'accounts')]
  const identity = async (file: string) => {
    // The name given to `writeLogin` is also the access token, so it serves as the organization
    // here. "own" and "company" thus differ in nothing else that this identity returns.
    const organizationUuid = JSON.parse(readFileSync(file, 'utf8')).claudeAiOauth.accessToken
    return { email: 'ann@example.com', accountUuid: 'ann', oauthAccount: { organizationUuid } }
  }
  const accounts = new AccountStore({ db, clock, settings: new Settings(db), root, identity })
  const add = async (login: string) => (await accounts.add(writeLogin(login))).label
  const labels = [await add('own')]
  rmSync(join(accounts.rows()[0]?.dir ?? '', 'organization')) // Older versions did not store it.
  // The company's login comes first, while the organization of A is missing from its folder. It
  // must get B and not take over A, and afterwards both logins must still be recognized.
  for (const login of ['company', 'own', 'company']) labels.push(await add(login))
  expect(labels).toEqual(['A', 'B', 'A', 'B'])
})

test('a login of nobody is not kept', async () => {
  const [db, clock, root] = [tempDb(), new FakeClock(), join(tempFolder(), 'accounts')]
  const settings = new Settings(db)
  const accounts = new AccountStore({ db, clock, settings, root, identity: async () => null })
  await expect(accounts.add(writeLogin('ann'))).rejects.toThrow('could not confirm who this login belongs to')
  expect(accounts.rows()).toEqual([])
  // Not even the root folder exists, so the identity is confirmed before anything is written
  // there.
  expect(existsSync(root)).toBe(false)
})

test('what a login can be used for shows in its status', async () => {
  const { accounts, add, clock } = setUp()
  const [a, b, c, d] = [await add('ann'), await add('ben'), await add('cid'), await add('dan')]
  const now = clock.now()
  accounts.markLimited(a, now + 5000)
  // A limit that ends exactly now is over, so this login shows as standby without a limit.
  accounts.markLimited(b, now)
  accounts.markLimited(c, now + 3000)
  accounts.markNeedsCheck(c)
  // Being in use counts least: a, c and d are all in the set, but only d is shown as active. For
  // c, the needed check hides the limit in the status, though its time is still given.
  expect(accounts.list(new Set([a, c, d])).map(({ status, limitedUntil }) => [status, limitedUntil])).toEqual(
    [
      ['limited', now + 5000],
      ['standby', null],
      ['needs-check', now + 3000],
      ['active', null],
    ],
  )
  // Only b and d can be used, since a is limited and c needs a check. Without those two nothing is
  // left, and the result is null.
  expect(accounts.nextAvailable()).toBe(b)
  expect(accounts.nextAvailable([b, d])).toBeNull()
  // The limit of b still counts here although it has just ended, so its time is the earliest.
  expect(accounts.earliestReset()).toEqual({ id: b, at: now })
})

test('logins are changed automatically until the person says otherwise', () => {
  const { db, accounts } = setUp()
  expect(accounts.auto).toBe(true)
  accounts.setAuto(false)
  expect(accounts.auto).toBe(false)
  // Written past the store into the same database. This unknown value does not turn automatic
  // changes on; the default of true applied only while nothing was stored.
  new Settings(db).set('auto_switch', 'yes')
  expect(accounts.auto).toBe(false)
})

test('those who wait hear of a login that is free after a switch to automatic changes, and of one that is removed', async () => {
  const { accounts, add, clock } = setUp()
  const [full, free] = [await add('ann'), await add('ben')]
  accounts.markLimited(full, clock.now() + 1000)
  const freed: string[] = []
  // Stubs for everything but the store. `freed` records the ids that would be passed on to those
  // who wait.
  const methods = accountMethods({
    accounts,
    usage: { usageOf: async () => null },
    log: () => {},
    inUse: () => new Set(),
    login: async () => '',
    freed: (id) => freed.push(id),
  })
  await methods['accounts.setAuto']({ auto: false })
  expect(freed).toEqual([])
  // Only the login without a limit is reported. Switching automatic changes off, above, reported
  // none.
  await methods['accounts.setAuto']({ auto: true })
  expect(freed).toEqual([free])
  // A removed login is reported even though it was still limited.
  await methods['accounts.remove']({ id: full })
  expect(freed).toEqual([free, full])
})

test('a login is found in the data folder of this PC when it came from another one', async () => {
  const { db, accounts, add } = setUp()
  const id = await add('ann')
  const folder = accounts.dirOf(id)
  // A path from another PC. Both `dirOf` and `rows` still give the folder under this store's own
  // root, so the stored path does not decide where a login is read.
  db.prepare('UPDATE accounts SET dir = ?').run('C:\\Users\\kim\\accounts\\1')
  expect([accounts.dirOf(id), accounts.rows()[0]?.dir]).toEqual([folder, folder])
})

test('on macOS no older login in the keychain hides a new one, or outlives a removed one', async () => {
  const [db, clock, root] = [tempDb(), new FakeClock(), join(tempFolder(), 'accounts')]
  const asked: string[] = []
  const accounts = new AccountStore({
    db,
    clock,
    settings: new Settings(db),
    root,
    identity: async () => ({ email: 'a@b.c', accountUuid: 'u', oauthAccount: {} }),
    system: {
      platform: 'darwin',
      // Runs nothing: it notes the program, its action and the last argument, which is the name of
      // the keychain entry, and reports success.
      run: async (program, [action = '', ...rest]) => {
        asked.push(`${program} ${action} ${rest.at(-1)}`)
        return { code: 0, stdout: '', stderr: '' }
      },
    },
  })
  const { id } = await accounts.add(writeLogin('ann'))
  await accounts.remove(id)
  const removal = expect.stringMatching(
    /^security delete-generic-password Claude Code-credentials-[0-9a-f]{8}$/,
  )
  // One removal comes from `add` and one from `remove`. Both names end in eight hexadecimal
  // digits, so an entry without such an ending is not touched.
  expect(asked).toEqual([removal, removal])
})
