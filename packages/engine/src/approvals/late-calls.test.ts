/*
 * Tests how a yes that comes after an unattended agent has gone on is matched, used once or
 * refused. `late` asks about a Bash command, lets the agent continue without an answer and returns
 * the test world with the card's id. A test then decides the card and calls `begin`, which tags
 * the shared `turn` object, so that the repeated question can find the consent. A repeat that
 * matches gets its answer without a card, and any other opens a new one. The vault tests go
 * through the same steps by hand.
 */
import { rmSync, symlinkSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { type Setup, settled, setUp } from '../../testing/check-fixture'
import { FILL, withVault } from '../../testing/vault-fixture'
import { PcPaths } from './check/pc-paths'
import { SecretPaths } from './check/secret-paths'
import { lateCallTag } from './late-calls'
import { BROWSER_FILLS, SECRET_RUN } from './vault/vault-tools'

const REMOVE = { command: 'rm -rf old', description: '지우기' }
const ALLOWED = { behavior: 'allow' }
const WAITS = { behavior: 'deny', message: expect.stringContaining('아직 답하지 않았어요') }

/** An unattended turn whose agent had to go on without an answer. */
const late = async (setup: Setup = {}, input: object = REMOVE) => {
  const world = setUp({ origin: 'unattended', ...setup })
  const { check, ask } = world
  const { answer, card } = await ask('Bash', input)
  // `answer` is still open here. Awaiting it before this call would wait for a person who never
  // answers.
  check.continueWithoutAnswers()
  expect(await answer).toEqual(WAITS)
  const id = card?.id ?? ''
  return {
    ...world,
    id,
    /** Starts the turn in which the allowed call may run. */
    begin: () => Object.assign(world.turn, { tag: lateCallTag(id) }),
  }
}

// `comparedInput` drops the description of a shell call, so the first row still matches.
// `dangerouslyDisableSandbox` stays in the compared input and breaks the equality.
test.each<[what: string, input: object, cwd: string | undefined, allowed: boolean]>([
  ['the same call, described in other words', { ...REMOVE, description: '정리' }, undefined, true],
  ['another command', { command: 'rm -rf older' }, undefined, false],
  ['the same command without the sandbox', { ...REMOVE, dangerouslyDisableSandbox: true }, undefined, false],
  ['the same words in another folder', REMOVE, '/elsewhere', false],
])('a late yes covers %s: %#', async (_, input, cwd, allowed) => {
  const { decide, begin, ask, id, checked } = await late()
  expect(decide({ id, decision: 'approve' })).toEqual({ ok: true })
  begin()
  // Changed only after the consent, so the card belongs to the old folder and the repeat to the
  // new one.
  if (cwd) Object.assign(checked, { cwd })
  const { answer, card } = await ask('Bash', input)
  expect(card === undefined).toBe(allowed)
  if (!allowed) return
  expect(await answer).toEqual(ALLOWED)
  expect((await ask('Bash', input)).card).toBeDefined() // only once
})

test('a late yes counts only in its own turn, and an edited call only as it was edited', async () => {
  const { decide, begin, ask, id } = await late()
  const updatedInput = { command: 'rm -rf older' }
  decide({ id, decision: 'edit', updatedInput })
  // The same input as the edited card, but the turn has no tag yet.
  expect((await ask('Bash', updatedInput)).card).toBeDefined()
  begin()
  // The card now stands for `rm -rf older`, so the command first asked about is not covered.
  expect((await ask('Bash', REMOVE)).card).toBeDefined()
  expect(await (await ask('Bash', updatedInput)).answer).toEqual(ALLOWED)
})

test('while the card waits, the same question makes no second one, unless the person is there to answer it', async () => {
  const { approvals, ask, turn, id, check } = await late()
  expect(await (await ask('Bash', REMOVE)).answer).toEqual(WAITS)
  check.closeApprovals()
  expect(approvals.pending()).toMatchObject([{ id, late: true }])
  // From here the person counts as present: the repeat opens a fresh card, and the late one closes
  // as interrupted.
  turn.network = false
  await ask('Bash', REMOVE)
  expect(approvals.pending()).toMatchObject([{ input: REMOVE }])
  expect(approvals.get(id)?.status).toBe('interrupted')
})

test('what the agent asks further in that turn waits for nobody either', async () => {
  const { approvals, ask, checked } = await late()
  // Refused without a second `continueWithoutAnswers`, which therefore holds for later questions
  // of the turn too.
  expect(await (await ask('Bash', { command: 'rm -rf other' })).answer).toEqual(WAITS)
  const calls = approvals.pending().map(({ id }) => approvals.late.get(id))
  expect(calls).toEqual([1, 2].map(() => ({ origin: 'unattended', cwd: checked.cwd })))
})

test('the vault asks again when the late yes was for another page', async () => {
  const { ask, check, decide, turn, page, key, agents } = withVault({ origin: 'unattended' })
  const { card } = await ask(BROWSER_FILLS.secret, FILL)
  check.continueWithoutAnswers()
  decide(card, {})
  Object.assign(turn, { tag: lateCallTag(card?.id ?? '') })
  const { origin } = page
  page.origin = 'https://pay.example'
  await (await ask(BROWSER_FILLS.secret, FILL)).answer
  // Only the missing login is checked here. The next allowed call shows that the mismatch did not
  // use up the consent.
  expect(agents.browser.vaultLogin(key, 'shop', 'password')).toBeNull()
  page.origin = origin
  expect(await (await ask(BROWSER_FILLS.secret, FILL)).answer).toEqual(ALLOWED)
})

test.skipIf(process.platform === 'win32')(
  'a late yes to a run with secrets is for the program that the card meant, not for where its link leads now',
  async () => {
    const { ask, check, checked, decide, turn } = withVault({ origin: 'unattended' })
    const program = path.join(checked.cwd, 'tool')
    // This input stays the same in all three calls, so comparing inputs alone could not notice the
    // changed link.
    const run = { argv: ['./tool'], env: ['api.TOKEN'] }
    symlinkSync('/bin/true', program)
    const { card } = await ask(SECRET_RUN, run)
    check.continueWithoutAnswers()
    decide(card, {})
    Object.assign(turn, { tag: lateCallTag(card?.id ?? '') })
    rmSync(program)
    symlinkSync(process.execPath, program)
    expect((await ask(SECRET_RUN, run)).card).toBeDefined()
    check.closeApprovals()
    rmSync(program)
    symlinkSync('/bin/true', program)
    expect(await (await ask(SECRET_RUN, run)).answer).toEqual(ALLOWED)
  },
)

test('a yes to printing the clipboard is none to a secret that was copied since', async () => {
  let copied = false
  // The callback reads `copied` at each check, so the test can switch it without building new
  // paths.
  const secrets = new SecretPaths(new PcPaths(homedir()), {}, () => copied)
  const input = { command: 'xclip -o' }
  const { ask, begin, decide, id } = await late({ secrets }, input)
  decide({ id, decision: 'approve' })
  begin()
  copied = true
  // The command is unchanged, but its summary now names the clipboard, and `isSameCall` compares
  // summaries too.
  expect((await ask('Bash', input)).card?.summary).toContain('클립보드')

  copied = false
  const watched = setUp({ secrets })
  const { card } = await watched.ask('Bash', input)
  // The secret arrives between question and answer, so the approval leads to a second card instead
  // of a run.
  copied = true
  watched.decide({ id: card?.id ?? '', decision: 'approve' })
  await settled()
  expect(watched.approvals.pending()).toMatchObject([{ summary: expect.stringContaining('클립보드') }])
})
