/*
 * Tests the approval methods over a temporary database, with a real store and real settings.
 * `setUp` builds a new world for each test and collects the emitted events in an array. The card
 * tests create a card in the store, answer it through `approval.decide` and check the reply, and
 * some also the rules, the pending cards or the events. No vault and no team room is passed in, so
 * answers go straight to the store once the checks of `decideApproval` are passed.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { ApprovalMode, EngineEvent } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempDb, tempFolder } from '../../testing/temp-db'
import { Settings } from '../core'
import { ApprovalSettings } from './approval-settings'
import { ApprovalStore } from './approval-store'
import { approvalMethods } from './methods'
import { SECRET_REQUEST } from './vault/vault-tools'

const setUp = () => {
  const db = tempDb()
  const settings = new Settings(db)
  const approvals = new ApprovalStore(db, new FakeClock())
  const events: EngineEvent[] = []
  const logged: string[] = []
  const methods = approvalMethods({
    approvals,
    approvalSettings: new ApprovalSettings(settings),
    emit: (event) => events.push(event),
    log: (kind) => logged.push(kind),
  })
  return { settings, approvals, events, logged, methods }
}

// A known `approval.mode` wins over `approval.auto`: `auto` beside `0` stays `auto`. The unknown
// `never` ends as `ask`. `managersAsk` is expected only where `all` applies without a stored mode.
test.each([
  { stored: {}, mode: 'all', managersAsk: true },
  { stored: { 'approval.auto': '0' }, mode: 'ask' },
  { stored: { 'approval.auto': '1' }, mode: 'all', managersAsk: true },
  { stored: { 'approval.mode': 'all' }, mode: 'all' },
  { stored: { 'approval.mode': 'auto', 'approval.auto': '0' }, mode: 'auto' },
  { stored: { 'approval.mode': 'never', 'approval.auto': '0' }, mode: 'ask' },
])('the settings $stored mean the mode $mode', ({ stored, mode, managersAsk = false }) => {
  const { settings, methods } = setUp()
  // Written straight to the settings, because `approval.setMode` would refuse an unknown word such
  // as `never`.
  for (const [key, value] of Object.entries(stored)) settings.set(key, value)
  expect(methods['approval.rules']({})).toEqual({
    rules: [],
    auto: mode !== 'ask',
    mode,
    managersAsk,
  })
})

test('an unknown mode is refused, so that asking is never switched off by a wrong word', () => {
  const { methods } = setUp()
  // Empty settings mean `all`, so `ask` is set first. Otherwise the last check could not show that
  // the failed call left the mode alone.
  methods['approval.setMode']({ mode: 'ask' })
  expect(() => methods['approval.setMode']({ mode: 'asks' as ApprovalMode })).toThrow('unknown approval mode')
  expect(methods['approval.rules']({})).toMatchObject({ mode: 'ask' })
})

test('an approved command is remembered as a rule until it is forgotten', () => {
  const { approvals, methods, events } = setUp()
  const card = approvals.create('project:one', 'Bash', '명령 실행', { command: 'npm install left-pad' })
  // The reply can be compared without `await`, since only cards of team rooms are answered with a
  // promise.
  expect(methods['approval.decide']({ id: card.id, decision: 'approve', remember: true })).toEqual({
    ok: true,
  })
  expect(events).toMatchObject([{ type: 'approval.decided', approval: { id: card.id, status: 'approved' } }])
  // The rule is shorter than the command: `npm install left-pad` leaves `npm install`, without the
  // package.
  expect(methods['approval.rules']({})).toMatchObject({ rules: ['npm install'] })
  methods['approval.forget']({ rule: 'npm install' })
  expect(methods['approval.rules']({})).toMatchObject({ rules: [] })
})

test('a document that may always be changed is withdrawn like a command', async () => {
  const { settings, methods } = setUp()
  // A second object over the same settings. It must see what the methods withdraw, so the
  // permission cannot live only in the memory of one object.
  const { documents } = new ApprovalSettings(settings)
  const file = path.join(tempFolder(), 'a.md')
  writeFileSync(file, 'x')
  documents.allow(file)
  const { rules } = await methods['approval.rules']({})
  expect([rules, documents.mayReplace(file)]).toEqual([[`문서 · ${file}`], true])
  // The listed text itself, with its prefix, is what names the document to forget.
  methods['approval.forget']({ rule: rules[0] ?? '' })
  expect(await methods['approval.rules']({})).toMatchObject({ rules: [] })
  expect(documents.mayReplace(file)).toBe(false)
})

test('a declined command leaves no rule, even when it was to be remembered', () => {
  const { approvals, methods } = setUp()
  const card = approvals.create('project:one', 'Bash', '명령 실행', { command: 'npm install left-pad' })
  // `remember` counts only together with `approve`, so the flag has no effect here.
  methods['approval.decide']({ id: card.id, decision: 'decline', remember: true })
  expect(methods['approval.rules']({})).toMatchObject({ rules: [] })
})

const SECRET_RUN = 'mcp__pelmoria-vault__secret_run'

// Rows without `told` expect a bare refusal with no message. `toString` is a name that every plain
// object inherits, so looking decisions up as object keys would wrongly find it.
test.each([
  {
    name: 'an edit of a card without edits',
    tool: 'Bash',
    noEdit: true,
    answer: { decision: 'edit' },
    told: /고쳐서/,
  },
  {
    name: 'an approval without the secret asked for',
    tool: SECRET_REQUEST,
    answer: { decision: 'approve' },
    told: /PC 앱의/,
  },
  { name: 'an edited vault call', tool: SECRET_RUN, answer: { decision: 'edit' } },
  {
    name: 'a standing grant from a phone',
    tool: SECRET_RUN,
    answer: { decision: 'approve', remember: true, fromDevice: true },
  },
  { name: 'an unknown decision', tool: 'Bash', answer: { decision: 'toString' } },
] as const)('$name is refused and the card stays pending', ({ tool, answer, ...more }) => {
  const { approvals, methods, events } = setUp()
  const { id } = approvals.create('project:one', tool, '', {}, 'noEdit' in more ? { noEdit: true } : {})
  // The cast lets the unknown decision past the type check, as a caller at run time could send it.
  const reply = methods['approval.decide']({ id, ...answer } as never)
  expect(reply).toEqual(
    'told' in more && more.told ? { ok: false, message: expect.stringMatching(more.told) } : { ok: false },
  )
  // A refusal has to come before the store decides the card, or the person could no longer give a
  // valid answer.
  expect(approvals.pending()).toMatchObject([{ id }])
  expect(events).toEqual([])
})

test('a late approval says that no agent waits for it', () => {
  const { approvals, methods } = setUp()
  const { id } = approvals.create('project:one', 'Write', '', {})
  // The store no longer decides a closed card, so the reply is chosen by its status,
  // `interrupted`.
  approvals.closeOne(id, 'interrupted')
  const answer = methods['approval.decide']({ id, decision: 'approve' })
  expect(answer).toEqual({ ok: false, message: expect.stringContaining('더 기다리지 않아서') })
})

// A message is due only when the second answer contradicts the first. Approving twice is still
// refused, but without a text.
test.each([
  ['decline', 'approve', { message: expect.stringContaining('먼저 거절해서') }],
  ['approve', 'decline', { message: expect.stringContaining('먼저 허용해서') }],
  ['approve', 'approve', {}],
] as const)('after "%s", a "%s" from elsewhere hears what holds and tells nobody', (first, second, told) => {
  const { approvals, methods, events } = setUp()
  const { id } = approvals.create('project:one', 'Write', '', {})
  // Decided directly in the store, which emits nothing here, so an event could come only from the
  // second answer.
  approvals.decide(id, first)
  expect(methods['approval.decide']({ id, decision: second })).toEqual({ ok: false, ...told })
  expect(events).toEqual([])
})
