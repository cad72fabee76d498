import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { teamNetwork } from '../../testing/team-network'
import { tempFolder } from '../../testing/temp-db'
import type { Conversation } from '../sessions'
import { NetworkDaemon, type NetworkPlaces } from './network-daemon'
import { type DeliveryDeps, NetworkDelivery } from './network-delivery'

// The polls below may wait up to 20 seconds each, so the limit for a test has to be longer.
vi.setConfig({ testTimeout: 30_000 })

const deliveryOn = (places: NetworkPlaces, more: Partial<DeliveryDeps> = {}) => {
  const shop = {
    key: 's1',
    cwd: '/work/shop',
    providerSessionId: 'a1',
    lacks: () => false,
    isHeld: vi.fn(() => false),
    receive: vi.fn((_text: string, _from: string, _own: boolean) => 'm1'),
  }
  // Two conversations that must get no mailbox: one has no provider session yet, the other reports
  // that it lacks what is asked of it.
  const others = [
    { ...shop, key: 'not begun', providerSessionId: null },
    { ...shop, key: 'codex', providerSessionId: 'c1', lacks: () => true },
  ]
  const clock = new FakeClock()
  const kinds: string[] = []
  const delivery = new NetworkDelivery({
    daemon: new NetworkDaemon(places),
    clock,
    log: (kind) => kinds.push(kind),
    // The cast is needed because these objects have only some of the members of a conversation.
    sessions: () => [shop, ...others] as unknown as Conversation[],
    account: () => null,
    ...more,
  })
  onTestFinished(() => delivery.stop())
  /** Polls a value while the fake clock advances. */
  const pollWithClock = <T>(read: () => T) =>
    expect.poll(() => clock.advance(1000).then(read), { timeout: 20_000 })
  return { delivery, shop, clock, kinds, pollWithClock }
}

/** A computer on which messages have arrived before the conversation's mailbox loop starts. */
const withMail = async (...mail: { from: string; account?: string }[]) => {
  const [computer] = await teamNetwork({ person: 'kim', account: 'u1' })
  // Registers first, so that the address kim/shop exists when the mail is put in.
  await computer.daemon.call('register', { session: { key: 'claude-code:a1', cwd: '/work/shop' } })
  for (const one of mail) await computer.daemon.call('dev.put', { to: 'kim/shop', body: '안녕', ...one })
  // Gives one count for each mailbox: [0] means a single, emptied mailbox, which also shows that
  // the other conversations registered none.
  return { ...computer, waiting: () => computer.daemon.mailboxes.map(({ messages }) => messages.length) }
}

// A repeated sender is named once, and one foreign sender makes the whole batch not own.
// "kimberly/b" shows that the person is compared up to the slash. Mail from the linked account u1
// is own only while u1 is signed in.
test.for([
  [[{ from: 'kim/a' }, { from: 'kim/a' }], null, 'kim/a', true],
  [[{ from: 'kim/a' }, { from: 'kimberly/b' }], null, 'kim/a, kimberly/b', false],
  [[{ from: 'other/a', account: 'u1' }], 'u1', 'other/a', true],
  [[{ from: 'other/a', account: 'u1' }], 'u2', 'other/a', false],
  [[{ from: 'other/a', account: 'u1' }], null, 'other/a', false],
] as const)('mail %j, signed in as %s, is from "%s" and own: %s', async ([mail, account, senders, own]) => {
  const { places, waiting } = await withMail(...mail)
  const { delivery, shop, kinds, pollWithClock } = deliveryOn(places, { account: () => account })
  delivery.start()
  await pollWithClock(waiting).toEqual([0])
  expect(shop.receive.mock.calls).toEqual([[expect.stringContaining('] 안녕'), senders, own]])
  // Expected only in the last two rows, where the mail carries an account but does not count as
  // own.
  expect(kinds.includes('network.account_mismatch')).toBe('account' in mail[0] && !own)
})

test('a message that waits for its turn stays with the daemon, and is handed over once', async () => {
  const { places, daemon, waiting } = await withMail({ from: 'lee/a' })
  let hidden = false
  const { delivery, shop, pollWithClock } = deliveryOn(places, { hidden: () => hidden })
  shop.isHeld.mockReturnValue(true)
  delivery.start()
  await pollWithClock(() => shop.receive.mock.calls.length).toBe(1)
  // The change of `hidden` makes the mailbox register again while the message still waits, and the
  // hang-up then cuts the connection. Neither may confirm the message or hand it over a second
  // time.
  hidden = true
  await pollWithClock(() => daemon.mailboxes[0]?.hidden).toBe(true)
  daemon.hangUp()
  expect(waiting()).toEqual([1])

  // Once the message is no longer held, it is confirmed and the mailbox empties.
  shop.isHeld.mockReturnValue(false)
  await pollWithClock(waiting).toEqual([0])
  expect(shop.receive).toHaveBeenCalledOnce()
})

test('a conversation that became a seat leaves its mail in the mailbox', async () => {
  const { places, daemon, waiting } = await withMail({ from: 'lee/a' })
  // False on the first check and true afterwards, so the conversation is registered before it
  // turns out to be excluded.
  const excluded = vi.fn(() => true).mockReturnValueOnce(false)
  const { delivery, kinds } = deliveryOn(places, { excluded })
  delivery.start()
  await expect.poll(() => kinds, { timeout: 20_000 }).toEqual(['network.registered', 'network.excluded'])
  await expect.poll(() => daemon.connections.size, { timeout: 20_000 }).toBe(0)
  expect(waiting()).toEqual([1])
})

test('a daemon that is off is logged once, and the stop leaves no timer', async () => {
  const [{ places }] = await teamNetwork({})
  const { delivery, clock, kinds } = deliveryOn({ ...places, home: tempFolder() })
  delivery.start()
  // Far longer than the 5000 ms pause between tries, so a log entry for each try would show up
  // here.
  await clock.advance(60_000)
  expect(kinds).toEqual(['network.refused'])
  await delivery.stop()
  expect(clock.waiting).toBe(0)
})
