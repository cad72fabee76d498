/*
 * Checks what happens when a PC's data folder is copied and started on another machine: which of
 * the two runs automations, wakes project managers and handles mail. Most tests start a PC on a
 * data folder with a machine id, copy the folder while the PC is stopped, and start the copy under
 * a different id. The copy then holds a question card, and the tests compare both PCs before and
 * after it is approved or declined. Time moves only through the test clocks, while the mailbox is
 * a fixture shared by both PCs.
 */
import { appendFileSync, cpSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { COPIED_DATA_TOOL } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { checksEngine, declare, HOUR, june } from '../../testing/checks-engine'
import { testGoogle } from '../../testing/google-fixture'
import { tempFolder } from '../../testing/temp-db'
import { testSealer } from '../../testing/test-sealer'
import type { EngineWorld } from '../assembly/engine-world'

/**
 * For waiting on mail work that goes on after the call returns, which may take longer than the
 * default wait.
 */
const PATIENT = { timeout: 10_000 }

/** A started PC at eight in the morning, an hour before its automation is due and four before its managers wake. */
const startPc = async (dataDir: string, machineId: string | undefined, world: Partial<EngineWorld> = {}) => {
  const pc = await checksEngine(june(1, 8), [], { dataDir, machineId, pmWakes: true, ...world })
  const { call } = pc
  // Filters by tool, as the history may hold other approval cards. The list is empty when the PC
  // has nothing to ask.
  const question = async () =>
    (await call('zun.history', {})).approvals.filter(({ tool }) => tool === COPIED_DATA_TOOL)
  return {
    ...pc,
    question,
    // Moving the clock by zero lets work that the decision has made due run before the test goes
    // on.
    answer: async (decision: 'approve' | 'decline') => {
      await call('approval.decide', { id: (await question())[0]?.id ?? '', decision })
      await pc.clock.advance(0)
    },
    mail: async () => (await call('mail.status', {})).accounts[0],
    automation: async () => (await call('checks.list', {})).checks[0],
    /** How often the automation has run and the project has got a manager. */
    work: async () => [
      (await pc.said()).filter((text) => text.startsWith('⏰')).length,
      (await call('project.list', {})).projects.filter(({ pmSessionKey }) => pmSessionKey).length,
    ],
  }
}

/** A PC with an automation, a project and the mail autopilot, and a copy of its data that was started elsewhere. */
const copiedPc = async () => {
  // One mailbox and one sealer serve both PCs, so the copy can open the stored Google login and
  // both see the same labels.
  const google = await testGoogle({ now: () => june(1, 8) })
  const world = { ...google.deps, vault: { sealer: testSealer() } }
  const dataDir = tempFolder()
  const old = await startPc(dataDir, 'old', world)
  await old.call('automations.save', { title: '백업', schedule: '0 9 * * *', prompt: '정리해 줘' })
  await old.call('project.add', { dir: tempFolder() })
  const { account } = await old.call('google.add', { label: '가게' })
  await old.call('mail.setAutopilot', { accountId: account.id, on: true, dailyCap: 7 })
  // Stopped before copying, so that the folder is not written to while it is read.
  await old.engine.stop()

  const copy = tempFolder()
  cpSync(dataDir, copy, { recursive: true })
  const box = google.mailbox()
  // Keeps only the app's own labels. A change of this label shows that another PC has taken the
  // mailbox over.
  const labels = () => box.labels.flatMap(({ name }) => (name.startsWith('pelmoria/') ? name : []))
  return {
    labels,
    oldLabels: labels(),
    old: await startPc(dataDir, 'old', world),
    // Uses the same copied folder each time, so a second call is a restart of the copy and not a
    // fresh copy.
    startCopy: (changes: Partial<EngineWorld> = {}) => startPc(copy, 'new', { ...world, ...changes }),
  }
}

test('a copy leaves mail, automations and managers to the old PC until its question is answered', async () => {
  const { old, startCopy, labels, oldLabels } = await copiedPc()
  const first = await startCopy()
  const [card] = await first.question()
  expect(card).toMatchObject({ status: 'pending' })
  await first.engine.stop()
  const copy = await startCopy()
  // The same id after a restart shows that the pending question is kept and not asked twice.
  expect(await copy.question()).toMatchObject([{ id: card?.id }])

  // From 8:00 to 13:00, past the automation at 9:00 and the managers' wake-up at 12:00, so each
  // could happen once.
  for (const pc of [old, copy]) await pc.clock.advance(5 * HOUR)
  expect([await old.work(), await copy.work()]).toEqual([
    [1, 1],
    [0, 0],
  ])
  expect([await old.question(), labels()]).toEqual([[], oldLabels])
  expect([await old.mail(), await copy.mail()]).toMatchObject([{ on: true }, { on: false, dailyCap: 7 }])
  // Still enabled but without a next time: the automation is held back, not switched off.
  expect(await copy.automation()).toMatchObject({ enabled: true, nextAt: null })

  // The question holds back only what starts by itself; a run the person asks for still happens.
  await copy.call('checks.runNow', { id: (await copy.automation())?.id ?? '' })
  expect(await copy.work()).toEqual([1, 0])
})

test('one press moves all to the new PC, and the old one gives up the mail', async () => {
  const { old, startCopy, labels, oldLabels } = await copiedPc()
  const copy = await startCopy()
  // Now 10:00, so the 9:00 run has passed unanswered. The zeros after the approval show that it is
  // not made up for.
  await copy.clock.advance(2 * HOUR)
  await copy.answer('approve')
  expect(await copy.work()).toEqual([0, 0])
  // Ends at 10:00 the next day, which takes in one run at 9:00 and the managers' first wake-up.
  await copy.clock.advance(24 * HOUR)
  expect(await copy.work()).toEqual([1, 1])
  await vi.waitFor(async () => expect(await copy.mail()).toMatchObject({ on: true, dailyCap: 7 }), PATIENT)
  // Exactly one label, and not the old one: the new PC's label has replaced it and does not stand
  // beside it.
  expect(labels()).toEqual([expect.not.stringMatching(oldLabels[0] ?? '')])

  // The old PC is not told directly; it finds out within this hour that the mailbox has a new
  // holder.
  await old.clock.advance(HOUR)
  await vi.waitFor(async () => expect(await old.mail()).toMatchObject({ on: false }), PATIENT)
  expect(await copy.mail()).toMatchObject({ on: true })
  await copy.engine.stop()
  expect(await (await startCopy()).question()).toEqual([])
})

test('what was due before the answer is left to the old PC, also at the next start', async () => {
  const project = declare(tempFolder())
  // Appends one release event as a line to the project's job log, which the automation set to run
  // after a release follows.
  const released = (at: number) =>
    appendFileSync(path.join(project, 'jobs.jsonl'), `{"event":"release","ok":true,"at":${at}}\n`)
  released(1)
  const dataDir = tempFolder()
  const old = await startPc(dataDir, 'old')
  await old.call('project.add', { dir: project })
  await old.call('automations.save', { title: '주문', schedule: '0 9 * * *', prompt: '주문해 줘' })
  await old.call('automations.save', { title: '공지', after: 'release', prompt: '공지를 써 줘' })
  await old.engine.stop()

  const copy = await startPc(dataDir, 'new')
  await copy.clock.advance(2 * HOUR)
  // Released while the question is open, so it belongs to the old PC just like the order due at
  // 9:00.
  released(2)
  await copy.answer('approve')
  // Restarts at 11:00 to show that the events passed over are remembered as handled and do not
  // fire at the next start.
  const again = await copy.restart(june(1, 11))
  const sent = async () => (await again.said()).filter((text) => text.startsWith('⏰'))
  await again.clock.advance(HOUR)
  expect(await sent()).toEqual([])
  // A release after the answer does count. Only the notice is sent, since the order is next due at
  // 9:00 the following day.
  released(3)
  await again.clock.advance(HOUR)
  expect(await sent()).toEqual(['⏰ 자동화 · 공지\n\n공지를 써 줘'])
})

test('when the new keychain cannot open the Google login, the mail follows after the next one', async () => {
  const { startCopy, labels, oldLabels } = await copiedPc()
  // A sealer with another key stands for a keychain that cannot open the copied login, so the
  // approval cannot move the mail.
  const copy = await startCopy({ vault: { sealer: testSealer('new-pc') } })
  await copy.answer('approve')
  await vi.waitFor(
    async () => expect((await copy.said()).join()).toContain('이 PC로 옮기지 못했어요'),
    PATIENT,
  )
  // The account has to be removed and added again, which stores a login this PC can open; the
  // autopilot then takes the mailbox.
  await copy.call('google.remove', { id: (await copy.mail())?.accountId ?? '' })
  const { account } = await copy.call('google.add', { label: '가게' })
  await copy.call('mail.setAutopilot', { accountId: account.id, on: true })
  expect(labels()).toEqual([expect.not.stringMatching(oldLabels[0] ?? '')])
})

test('for a person who uses both PCs all is switched off in the copy, one by one', async () => {
  const { old, startCopy, labels, oldLabels } = await copiedPc()
  const first = await startCopy()
  await first.answer('decline')
  await first.engine.stop()
  const copy = await startCopy()
  // A whole day passes all the scheduled times, so the zeros show that nothing runs after the
  // refusal.
  await copy.clock.advance(24 * HOUR)
  expect([await copy.question(), await copy.work()]).toEqual([[], [0, 0]])
  // Unlike with an open question, the automation is now disabled itself, so the person can switch
  // it on again alone.
  expect([await copy.automation(), await copy.mail()]).toMatchObject([{ enabled: false }, { on: false }])
  expect([await old.mail(), labels()]).toMatchObject([{ on: true }, oldLabels])
})

test('only the old PC goes on with an automation’s work that the copying cut off', async () => {
  const dataDir = tempFolder()
  const before = await startPc(dataDir, 'old')
  await before.call('automations.save', { title: '백업', schedule: '0 9 * * *', prompt: '정리해 줘' })
  await before.call('checks.runNow', { id: (await before.automation())?.id ?? '' })
  // Waits until the agent has started, so that the stop below cuts off work that is under way.
  await vi.waitFor(() => expect(before.agents).toHaveLength(1))
  before.engine.flush()
  await before.engine.stop()

  const copy = tempFolder()
  cpSync(dataDir, copy, { recursive: true })
  const pcs = [await startPc(dataDir, 'old'), await startPc(copy, 'new')]
  // The old PC starts an agent again for the work that was cut off. The copy holds the same record
  // but starts none, or the work would be done twice.
  expect(pcs.map(({ agents }) => agents.length)).toEqual([1, 0])
})

// The last column is the number of questions at the first start on the given machine, when the
// data itself names no machine yet.
test.each<[string, machine: string | undefined, keysOf: string | undefined, asks: number]>([
  ['without a stored machine', 'new', undefined, 0],
  ['whose relay keys are from this machine', 'new', 'new', 0],
  ['whose relay keys are from another machine', 'new', 'old', 1],
  ['on a machine without an id', undefined, 'old', 0],
])('data %s', async (_, machine, keysOf, asks) => {
  const dataDir = tempFolder()
  // A start without a machine id leaves data that does not say which machine it belongs to.
  await (await startPc(dataDir, undefined)).engine.stop()
  // The relay key file is then the one sign of where the data came from.
  if (keysOf) writeFileSync(path.join(dataDir, 'relay-host-key.json'), JSON.stringify({ machine: keysOf }))
  const pc = await startPc(dataDir, machine)
  expect(await pc.question()).toHaveLength(asks)
  await pc.engine.stop()
  // The start before has stored its machine, so another id now raises the question, even where
  // none was asked at first. Without an id there is nothing to compare, and no question comes.
  expect(await (await startPc(dataDir, machine && 'another')).question()).toHaveLength(machine ? 1 : 0)
})
