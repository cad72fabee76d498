/*
 * Runs the gate inside the `withVault` fixture and checks both ends of a decision: the answer a
 * tool call gets, and what the browser side can then take from the vault. Most tests follow the
 * same path: `ask` or `agree` sends a call, `decide` answers its card, and `agents.browser` takes
 * the stored decision. Grants, item edits and the `turn` state are changed between those steps to
 * show which of them still count. The later tests cover refusals that must open no card and calls
 * that are stopped halfway.
 */
import { describe, expect, test } from 'vitest'
import type { Setup } from '../../../testing/check-fixture'
import { loginInput, SITE } from '../../../testing/temp-vault'
import { FILL, RUN, withVault } from '../../../testing/vault-fixture'
import { BROWSER_FILLS, SECRET_LIST, SECRET_REQUEST, SECRET_RUN } from '../../approvals'

const ALLOWED = { behavior: 'allow' }
const refused = (message: string) => ({ behavior: 'deny', message: expect.stringContaining(message) })
const OTHER_SITE = 'https://pay.example'
const SIGN_UP = { ref: '1', username: 'kim' }

test('in the person’s own turn a login is filled in once without a card, but never its one-time code', async () => {
  const { ask, decide, agents, key, item, logged } = withVault({ origin: false })
  expect(await (await ask(BROWSER_FILLS.secret, FILL)).answer).toEqual(ALLOWED)
  // Decisions are queued per conversation key, so another conversation finds nothing, and its
  // attempt leaves this conversation's decision in place for the next line.
  expect(agents.browser.vaultLogin('project:2', 'shop', 'password')).toBeNull()
  const fill = agents.browser.vaultLogin(key, 'shop', 'password')
  expect(fill).toMatchObject({ value: 'correct horse', origins: [SITE] })
  // Taking a decision removes it, so the one approval above yields the password a single time.
  expect(agents.browser.vaultLogin(key, 'shop', 'password')).toBeNull()
  fill?.used(SITE)
  expect(item('shop')?.lastUsedBy).toEqual({ sessionKey: key, title: '', how: 'auto' })
  expect(logged.at(-1)).toEqual([
    'secret.used',
    { names: ['shop'], fields: ['shop.password'], how: 'auto', tool: 'browser_fill_secret', origin: SITE },
  ])

  // The gate sends a one-time code to a card before it looks at grants or at whose turn it is, and
  // passes no offer along. So `remember: true` approves this one use and leaves the item's grants
  // empty.
  const { card, answer } = await ask(BROWSER_FILLS.secret, { ...FILL, field: 'totp' })
  expect(card).toMatchObject({ rememberPcOnly: true })
  expect(card).not.toHaveProperty('grantOffer')
  decide(card, { remember: true })
  await answer
  expect(agents.browser.vaultLogin(key, 'shop', 'totp')?.value).toMatch(/^\d{6}$/)
  expect(item('shop')?.grants).toEqual([])
})

test('a granted fill is counted when the browser has filled it in', async () => {
  const { ask, store, agents, key, item } = withVault()
  // The grant goes straight into the store, so the fill is allowed without a card. Its count
  // starts at 0 and becomes 1 through `used`, not through the gate's answer.
  store.addGrant('shop', { kind: 'fill', origin: SITE, fields: ['password'] })
  await ask(BROWSER_FILLS.secret, FILL)
  agents.browser.vaultLogin(key, 'shop', 'password')?.used(SITE)
  expect(item('shop')).toMatchObject({ grants: [{ uses: 1 }], lastUsedBy: { how: 'grant' } })
})

test('a decision that the browser never took does not spoil the next one on another site', async () => {
  const { agree, store, agents, key, item, page } = withVault()
  store.put({ ...loginInput('shop'), id: item('shop')?.id, origins: [SITE, OTHER_SITE] })
  // Nothing takes the decisions of the first round. In the second round each new decision replaces
  // the one for the same login on the other site; otherwise the oldest, for `SITE`, would be
  // returned first.
  for (const origin of [SITE, OTHER_SITE]) {
    page.origin = origin
    await agree(BROWSER_FILLS.secret, FILL)
    await agree(BROWSER_FILLS.newPassword, SIGN_UP)
  }
  expect(agents.browser.vaultLogin(key, 'shop', 'password')?.origins).toEqual([OTHER_SITE])
  expect(agents.browser.vaultNewPassword(key, 'kim')?.origin).toBe(OTHER_SITE)
})

test('a site that the login lost after the decision gets no value', async () => {
  const { agree, store, agents, key, item } = withVault()
  await agree(BROWSER_FILLS.secret, FILL)
  // The edit keeps the item's id but swaps its site after the approval. The waiting decision still
  // names `SITE`, which the login no longer has, so the approval alone must not release the value.
  store.put({ ...loginInput('shop'), id: item('shop')?.id, origins: [OTHER_SITE] })
  expect(agents.browser.vaultLogin(key, 'shop', 'password')).toBeNull()
})

test('a new password is stored under the site and name that the card showed, and guarded from then on', async () => {
  const { agree, ask, store, agents, key } = withVault()
  await agree(BROWSER_FILLS.newPassword, SIGN_UP)
  // A second approval for the same site does not replace the first, so two decisions wait: one for
  // the save below, the other for the repeated save at the end.
  await agree(BROWSER_FILLS.newPassword, SIGN_UP)
  // A name that differs from the approved one fits no decision, and a failed take removes nothing,
  // so the next line still finds its decision.
  expect(agents.browser.vaultNewPassword(key, 'kim', 'another')).toBeNull()
  const saved = agents.browser.vaultNewPassword(key, 'kim')?.save()
  const stored = store.loginField('shop-example', 'password')
  expect(saved).toEqual({ ok: true, value: stored?.value })
  expect(await agents.browser.vaultHideValues(`<${stored?.value}>`)).toBe('<[비밀:shop-example.password]>')
  expect(await (await ask('WebSearch', { query: stored?.value })).answer).toEqual(
    refused('shop-example.password'),
  )

  // This uses up the second approval. The name is taken by now, so the save must report a failure
  // instead of replacing the stored password.
  const again = agents.browser.vaultNewPassword(key, 'kim', 'shop-example')?.save()
  expect(again).toEqual({ ok: false, why: expect.stringContaining('덮어쓰지 않아요') })
})

describe.skipIf(process.platform === 'win32')('offers', () => {
  test.each([
    { tool: BROWSER_FILLS.secret, input: FILL, offer: `항상 허용 — ${SITE}의 비밀번호 칸` },
    { tool: SECRET_RUN, input: RUN, offer: '항상 허용 — 이 스크립트를 이 인자로' },
  ])('$tool is allowed for good once the person accepts at the PC', async ({ tool, input, offer }) => {
    const { ask, decide, approvals, events, logged } = withVault()
    const once = await ask(tool, input)
    expect(events.at(-1)).toMatchObject({ type: 'approval.requested', approval: { grantOffer: offer } })
    // Remembering is refused from a device, and the refusal leaves the card open: the next line
    // can still approve the same card for one use.
    expect(decide(once.card, { remember: true, fromDevice: true })).toEqual({ ok: false })
    decide(once.card, { fromDevice: true })
    expect(await once.answer).toEqual(ALLOWED)

    // The approval for one use left no grant, so the same call opens a card again, with the same
    // offer.
    const always = await ask(tool, input)
    expect(always.card).toMatchObject({ grantOffer: offer })
    decide(always.card, { remember: true })
    expect(await always.answer).toEqual(ALLOWED)
    expect(events).toContainEqual({ type: 'vault.changed' })
    expect(approvals.get(always.card?.id ?? '')).not.toHaveProperty('grantOffer')

    // No card is answered here: the grant from the second call allows the third, as the last log
    // entry shows.
    expect(await (await ask(tool, input)).answer).toEqual(ALLOWED)
    expect(logged.at(-1)?.[0]).toBe('secret.grant-used')
  })

  test('a run that uses two secrets is allowed for good with both or not at all', async () => {
    const { ask, decide, store, item } = withVault()
    const { answer, card } = await ask(SECRET_RUN, { ...RUN, env: ['api.TOKEN', 'shop.password'] })
    expect(card?.summary).toMatch(/고정되지 않아요$/)
    // One of the two items disappears while the card waits. The run itself is still approved, but
    // `api` must not end up with a grant that covers half of the run.
    store.remove(item('shop')?.id ?? '')
    decide(card, { remember: true })
    expect(await answer).toEqual(ALLOWED)
    expect(item('api')?.grants).toEqual([])
  })

  test('a grant does not cover the run of an agent that has read what others wrote', async () => {
    const { ask, agree, turn } = withVault()
    await agree(SECRET_RUN, RUN, true)
    expect((await ask(SECRET_RUN, RUN)).card).toBeUndefined()
    // The grant is unchanged and the input is the same; the changed turn alone brings the card
    // back.
    turn.network = 'exposed'
    expect((await ask(SECRET_RUN, RUN)).card).toBeDefined()
  })

  test('a call through the app’s own tool servers neither uses nor earns a grant', async () => {
    const { check, until, agree, store, decide } = withVault({ origin: false })
    store.addGrant('shop', { kind: 'fill', origin: SITE, fields: ['password'] })
    await agree(SECRET_RUN, RUN, true)
    // Both calls would match a grant on the direct route, yet here each opens a card without an
    // offer. The third row names a script that does not exist, so the reason is added as the last
    // line of its summary.
    for (const [tool, input, lastLine] of [
      [BROWSER_FILLS.secret, FILL, `사이트: ${SITE}`],
      [SECRET_RUN, RUN, '넣는 값: api.TOKEN'],
      [SECRET_RUN, { ...RUN, argv: ['sh', 'gone.sh'] }, '스크립트 파일을 찾지 못해서 매번 물어요'],
    ] as const) {
      const { answer, card } = await until(check.decideFor(tool, input))
      expect(card?.summary.split('\n').at(-1)).toBe(lastLine)
      expect(card).not.toHaveProperty('grantOffer')
      decide(card)
      expect(await answer).toEqual({ allow: true })
    }
    expect(await check.decideFor(BROWSER_FILLS.request, {})).toMatchObject({ allow: false })
  })
})

test('a request for a new secret can only be declined where no value is typed', async () => {
  const { ask, decide } = withVault()
  const { answer, card } = await ask(SECRET_REQUEST, { name: 'kakao', kind: 'token', fields: ['KEY'] })
  expect(card).toMatchObject({ noEdit: true })
  // Approving without typed values fails and keeps the card open, which is why it can still be
  // declined afterwards.
  expect(decide(card)).toMatchObject({ ok: false })
  decide(card, { decision: 'decline' })
  expect(await answer).toEqual(refused('사용자가 거절했어요'))
})

test.each<[what: string, setup: Setup, tool: string, answer: object]>([
  ['in a team room', { conversation: { kind: 'room' } }, SECRET_LIST, refused('이 대화에서는')],
  ['for another agent', { origin: true }, SECRET_LIST, refused('다른 에이전트나 팀원이')],
  ['without a page', { browser: undefined }, BROWSER_FILLS.secret, refused('열린 페이지가 없어요')],
  ['by a name that does not exist', {}, 'mcp__pelmoria-vault__secret_dump', refused('그런 보관함 도구는')],
  ['without a vault', { store: undefined }, SECRET_RUN, refused('그런 보관함 도구는')],
  ['for the names alone', {}, SECRET_LIST, ALLOWED],
  ['to fill a card that waits', {}, BROWSER_FILLS.request, ALLOWED],
])('a secret is asked for %s', async (_, setup, tool, expected) => {
  const { ask, approvals } = withVault({ mode: 'all', ...setup })
  expect(await (await ask(tool, FILL)).answer).toEqual(expected)
  // Nothing may be left waiting: each of these calls is answered at once, whether allowed or
  // refused, without asking the person.
  expect(approvals.pending()).toEqual([])
})

test('a call that is stopped before or at its card leaves nothing allowed', async () => {
  const { ask, check, agents, key, turn } = withVault()
  const { answer } = await ask(BROWSER_FILLS.secret, FILL)
  check.closeApprovals()
  expect(await answer).toEqual(refused('사용자가 멈췄어요'))
  turn.network = false
  // The signal is already aborted when the call arrives, so this covers the check before any card,
  // while the case above covers a card closed during the wait.
  expect(await check.canUseTool(BROWSER_FILLS.secret, FILL, AbortSignal.abort())).toEqual(refused('멈췄어요'))
  expect(agents.browser.vaultLogin(key, 'shop', 'password')).toBeNull()
})
