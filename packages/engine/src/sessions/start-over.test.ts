/*
 * Runs startOver on a session whose agent is played by hand, and looks at both sides of the move:
 * the emptied conversation, and the rows under the archive key. A second test makes the database
 * refuse the move.
 */
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../testing/session-fixture'
import { startOver } from './start-over'
import { SESSION_TEXTS } from './texts'

test('starting over puts the history aside and begins without memory', async () => {
  const checks: unknown[] = []
  const { session, agent, agents, started, settle, db, of } = openSession({
    kind: 'zun',
    permissionCheck: () => {
      // Counts the checks that are built: one with the session, and one more when startOver resets
      // it.
      checks.push(0)
      return {
        canUseTool: async () => ({ behavior: 'allow' }),
        decideFor: async () => ({ allow: true }),
        confirm: async () => 'declined',
        refuseTool: () => null,
        askTool: () => false,
        runsUnasked: () => true,
        unaskedTurn: () => true,
        closeApprovals: () => {},
        declineQuestions: () => {},
        continueWithoutAnswers: () => false,
        writeEnded: () => {},
        automationChangeRefusal: () => null,
      }
    },
  })
  session.send('하나', { network: true })
  takeUp(agent())
  agent().push({ kind: 'context', tokens: 5000 })
  // The turn is still running, so nothing is moved. The same call succeeds once the answer has
  // ended the turn.
  expect(await startOver(session, 'zun-old:1')).toBe(false)
  agent().answer('1')
  await settle()

  expect(await startOver(session, 'zun-old:1')).toBe(true)
  expect(agents[0]?.closed).toBe(true)
  expect(session.history()).toEqual([])
  expect(of('session.cleared')).toHaveLength(1)
  expect(checks).toHaveLength(2)
  expect(session.origin).toBe(false)
  expect(session.view()).not.toHaveProperty('contextTokens')
  const before = (id?: string) => session.history(200, id)
  const aside = before('')
  expect(session.answersContaining('1')).toEqual(['1'])
  // The closing line appears in the history that is read back, but not among the rows under the
  // archive key, which are queried below.
  expect(aside.map(({ text }) => text)).toEqual(['하나', '1', SESSION_TEXTS.putAsideEnd])
  session.send('둘')
  expect(started[1]).not.toHaveProperty('resume')
  // Paging back from the first new message crosses into the old history, and ends at the first old
  // message.
  expect([before(session.history()[0]?.id), before(aside[0]?.id)]).toEqual([aside, []])
  const kept = 'SELECT text FROM messages WHERE session_key = ? ORDER BY ts, rowid'
  expect(db.prepare(kept).pluck().all('zun-old:1')).toEqual(['하나', '1'])
  expect(
    db.prepare(`SELECT kind, provider_session_id AS id FROM sessions WHERE key = 'zun-old:1'`).get(),
  ).toEqual({
    kind: 'zun-old',
    id: 'agent-session',
  })
})

test('a history that cannot be moved stays whole', async () => {
  const { session, agent, settle, db } = openSession({ kind: 'zun' })
  session.send('하나')
  takeUp(agent())
  agent().answer('1')
  await settle()
  // Lets the move fail when it reaches the turns table. The messages and the single sessions row
  // must then stand as before, so the move has to happen as a whole or not at all.
  db.exec(`CREATE TRIGGER full BEFORE UPDATE ON turns BEGIN SELECT RAISE(ABORT, 'disk full'); END`)
  await expect(startOver(session, 'zun-old:1')).rejects.toThrow('disk full')
  expect(session.history()).toHaveLength(2)
  expect(db.prepare('SELECT count(*) FROM sessions').pluck().get()).toBe(1)
})
