/*
 * Plays one reply from arrival to sending again and again, with a fault at step 1, then at step 2
 * and so on, until a run ends before its fault comes. After each fault it restarts or reconnects,
 * runs a round and checks that the reply was either sent or waits on a single card.
 */
import { expect, test } from 'vitest'
import { DRAFT, mailFixture } from '../../testing/mail-fixture'

const EDITED = '네, 금요일까지 됩니다.'

/** Drafts, edits and approves a reply, with a fault at one step. Returns false if there are fewer steps. */
const withFaultAt = async (fault: 'kill' | 'cut', at: number, outcomes: Set<string>): Promise<boolean> => {
  const mail = await mailFixture()
  const { box, hooks, cards } = mail
  let steps = 0
  hooks.step = (kind) => {
    // In a cut, a write returns before the count goes up, so `at` numbers only the other steps; a
    // kill counts them all.
    if ((fault === 'cut' && kind === 'write') || ++steps !== at) return
    if (fault === 'kill') mail.kill()
    else hooks.offline = true
  }

  const ref = mail.arrive()
  await mail.service.tick()
  await mail.service.updateDraft({ ...ref, body: EDITED, version: 1 }).catch(() => {}) // The person sees it fail.
  const approved = !mail.life.killedAt && cards()[0]?.input.body === EDITED
  if (approved) await mail.decide('approve')
  // The fault never came, so the reply must be out, and `false` ends the caller's loop.
  if (steps < at) {
    expect(box.sent()).toMatchObject([{ text: EDITED }])
    return false
  }

  hooks.offline = false
  if (fault === 'kill') await mail.restart()
  await mail.service.tick()
  const where = `${fault} at step ${at}`
  let text = EDITED
  if (box.sent().length > 0) {
    expect(approved, where).toBe(true)
    outcomes.add('sent')
  } else {
    expect(cards(), where).toHaveLength(1)
    text = cards()[0]?.input.body ?? ''
    // Without an approval, the fault may have come before or after the edit was stored, so either
    // text is right.
    expect(approved ? [EDITED] : [DRAFT, EDITED], where).toContain(text)
    outcomes.add(approved ? 'back on a card' : 'not yet approved')
    await mail.decide('approve')
  }
  // One more start must not send again: the array match also fails on a second sent mail.
  await mail.restart()
  expect(box.sent(), where).toMatchObject([{ text, to: 'minjun@example.com', threadId: ref.threadId }])
  expect([mail.states(), cards(), box.drafts()], where).toEqual([['sent'], [], []])
  return true
}

test.each(['kill', 'cut'] as const)(
  'after a %s at any step the reply is sent or on a card, never sent twice and never unapproved',
  async (fault) => {
    const outcomes = new Set<string>()
    let at = 1
    while (await withFaultAt(fault, at, outcomes)) at++
    // Guards the test itself: the faults must have hit before the approval, between approval and
    // sending, and after the sending.
    expect([...outcomes].sort()).toEqual(['back on a card', 'not yet approved', 'sent'])
  },
  120_000,
)
