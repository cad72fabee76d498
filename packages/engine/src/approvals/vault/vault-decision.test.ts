import { expect, test } from 'vitest'
import { type Setup, setUp } from '../../../testing/check-fixture'
import { memoryVault } from '../../../testing/memory-vault'
import { BROWSER_FILLS, SECRET_LIST, SECRET_REQUEST, SECRET_RUN } from './vault-tools'

const ALLOWED = { behavior: 'allow' }
const refused = (message: string) => ({ behavior: 'deny', message: expect.stringContaining(message) })

const SITE = 'https://bank.test'
const FILL = { ref: '1', secret: 'bank', field: 'password' }
const RUN = { argv: ['node', 'a.js'], env: ['bank.TOKEN'] }

/** An agent on the bank's page, in a turn that nobody watches unless it is said otherwise. */
const atBank = (setup: Setup = {}) => {
  const store = memoryVault({ bank: { password: 'hunter2', origins: [SITE] } })
  const logged: string[] = []
  return {
    store,
    logged,
    ...setUp({
      origin: 'coordinated',
      store,
      browser: {
        browserOrigin: async () => SITE,
        addressOrigin: () => null,
        browserMeetRefused: () => false,
      },
      ...setup,
      conversation: { log: (kind) => logged.push(kind), ...setup.conversation },
    }),
  }
}

const fillOf = ({ vault }: ReturnType<typeof atBank>) => vault?.fillDecided.take('project:1', () => true)

test('in the person’s own turn a login is filled in without a card, but never its one-time code', async () => {
  const own = atBank({ origin: false })
  expect(await (await own.ask(BROWSER_FILLS.secret, FILL)).answer).toEqual(ALLOWED)
  expect(fillOf(own)).toEqual({ name: 'bank', field: 'password', origin: SITE, how: 'auto' })
  expect(fillOf(own)).toBeNull()
  const { card } = await own.ask(BROWSER_FILLS.secret, { ...FILL, field: 'totp' })
  expect(card).toMatchObject({ rememberPcOnly: true })
  expect(card).not.toHaveProperty('grantOffer')
})

test.each([
  { tool: BROWSER_FILLS.secret, input: FILL, offer: `항상 허용 — ${SITE}의 비밀번호 칸` },
  { tool: SECRET_RUN, input: RUN, offer: '항상 허용 — 이 스크립트를 이 인자로' },
])(
  '$tool is allowed for good once the person accepts the offer of its card',
  async ({ tool, input, offer }) => {
    const { ask, decide, approvals, events, logged } = atBank()
    const once = await ask(tool, input)
    expect(events.at(-1)).toMatchObject({ type: 'approval.requested', approval: { grantOffer: offer } })
    decide({ id: once.card?.id ?? '', decision: 'approve' })
    expect(await once.answer).toEqual(ALLOWED)

    const always = await ask(tool, input)
    expect(always.card).toMatchObject({ grantOffer: offer })
    decide({ id: always.card?.id ?? '', decision: 'approve', remember: true })
    expect(await always.answer).toEqual(ALLOWED)
    expect(events).toContainEqual({ type: 'vault.changed' })
    expect(approvals.get(always.card?.id ?? '')).not.toHaveProperty('grantOffer')

    expect(await (await ask(tool, input)).answer).toEqual(ALLOWED)
    expect(approvals.pending()).toEqual([])
    expect(logged).toContain('secret.grant-used')
  },
)

test('a run that uses two secrets is allowed for good with both or not at all', async () => {
  const { ask, decide, store } = atBank()
  const { answer, card } = await ask(SECRET_RUN, { ...RUN, env: ['bank.TOKEN', 'gone.TOKEN'] })
  decide({ id: card?.id ?? '', decision: 'approve', remember: true })
  expect(await answer).toEqual(ALLOWED)
  expect(store.grants).toEqual([])
})

test('what was decided about a run holds for exactly that call', async () => {
  const { ask, decide, vault } = atBank()
  const { answer, card } = await ask(SECRET_RUN, { ...RUN, argv: ['sh', 'a.sh'], timeoutSec: 5 })
  expect(card?.summary).toBe('실행할까요?\n매번 물어요')
  decide({ id: card?.id ?? '', decision: 'approve' })
  expect(await answer).toEqual(ALLOWED)
  const input = '{"argv":["sh","a.sh"],"env":["bank.TOKEN"],"cwd":null}'
  expect(vault?.runDecided.take('project:1', () => true)).toEqual({ how: 'card', input })
})

test('a new password goes to the site and name that the card showed', async () => {
  const { ask, decide, vault } = atBank()
  const { answer, card } = await ask(BROWSER_FILLS.newPassword, { ref: '1', username: 'kim' })
  decide({ id: card?.id ?? '', decision: 'approve' })
  expect(await answer).toEqual(ALLOWED)
  expect(vault?.newPasswordDecided.take('project:1', () => true)).toEqual({
    origin: SITE,
    username: 'kim',
    name: 'new',
  })
})

test('a request for a new secret can only be declined where no value is typed', async () => {
  const { ask, decide } = atBank()
  const { answer, card } = await ask(SECRET_REQUEST, { name: 'kakao', kind: 'token', fields: ['KEY'] })
  expect(card).toMatchObject({ noEdit: true })
  expect(decide({ id: card?.id ?? '', decision: 'approve' })).toMatchObject({ ok: false })
  decide({ id: card?.id ?? '', decision: 'decline' })
  expect(await answer).toEqual(refused('사용자가 거절했어요'))
})

test('a call through the app’s own tool servers gets a card of its own, without an offer', async () => {
  const { check, approvals, store, decide } = atBank({ origin: false })
  store.addGrant('bank', { kind: 'fill', origin: SITE, fields: ['password'] })
  const answer = check.decideFor(BROWSER_FILLS.secret, FILL)
  await new Promise((resolve) => setImmediate(resolve))
  const [card] = approvals.pending()
  expect(card).not.toHaveProperty('grantOffer')
  decide({ id: card?.id ?? '', decision: 'approve' })
  expect(await answer).toEqual({ allow: true })
  expect(await check.decideFor(BROWSER_FILLS.request, {})).toMatchObject({ allow: false })

  const run = check.decideFor(SECRET_RUN, { ...RUN, argv: ['sh', 'a.sh'] })
  const [asked] = approvals.pending()
  expect(asked?.summary).toBe('실행할까요?') // Why nobody could allow it for good says nothing here.
  decide({ id: asked?.id ?? '', decision: 'decline' })
  expect(await run).toMatchObject({ allow: false })
})

test.each<[what: string, setup: Setup, tool: string, answer: object]>([
  ['in a team room', { conversation: { kind: 'room' } }, SECRET_LIST, refused('이 대화에서는')],
  ['for another agent', { origin: true }, SECRET_LIST, refused('다른 에이전트나 팀원이')],
  ['on another site', { browser: undefined }, BROWSER_FILLS.secret, refused('맞는 사이트가')],
  ['by a name that does not exist', {}, 'mcp__pelmoria-vault__secret_dump', refused('그런 보관함 도구는')],
  ['without a vault', { store: undefined }, SECRET_RUN, refused('그런 보관함 도구는')],
  ['for the names alone', { store: undefined }, SECRET_LIST, ALLOWED],
  ['to fill a card that waits', {}, BROWSER_FILLS.request, ALLOWED],
])('a secret is asked for %s', async (_, setup, tool, expected) => {
  const { ask, approvals } = atBank({ mode: 'all', ...setup })
  expect(await (await ask(tool, FILL)).answer).toEqual(expected)
  expect(approvals.pending()).toEqual([])
})

test('a card that Stop closes tells the agent so, and leaves nothing allowed', async () => {
  const bank = atBank()
  const { answer } = await bank.ask(BROWSER_FILLS.secret, FILL)
  bank.check.closeApprovals()
  expect(await answer).toEqual(refused('사용자가 멈췄어요'))
  expect(fillOf(bank)).toBeNull()
})
