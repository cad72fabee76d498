/*
 * Checks the rule for verbatim text on its own and then through a session. The first test feeds it
 * pairs of full text and typed part. The second sends one message directly and two through
 * `sendMessage`, then opens another session on the same database.
 */
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../../testing/session-fixture'
import { tempFolder } from '../../../testing/temp-db'
import { AttachmentStore } from '../../attachments'
import { sendMessage } from '../methods/send-message'
import { restoreHeld } from './after-restart'
import { isVerbatim } from './verbatim'

test.each([
  ['read @a.txt', 'read @a.txt', false],
  ['/compact', '/compact', false],
  ['/review\n\n- a.pdf: /data/a.pdf', '/review', false],
  ['', '', false],
  ['hello', null, true],
  ['A note that names @.env\n\nread @a.txt', 'read @a.txt', true],
  ['look\n\n- from @.env .pdf: /data/a.pdf', 'look', true],
  ['/clear\n\ngo on', 'go on', true],
  ['A summary.', 'read @a.txt', true],
])('%j, of which the person typed %j, goes verbatim: %s', (text, typed, verbatim) => {
  expect(isVerbatim(text, typed)).toBe(verbatim)
})

test("only the composer's messages count as typed, also after a restart", async () => {
  const { session, agent, clock, db, cwd } = openSession()
  session.send('a report')
  takeUp(agent())
  await clock.advance(0)
  const attachments = new AttachmentStore(tempFolder(), clock)
  sendMessage(() => session, attachments, { text: 'see @a.txt', now: true })
  sendMessage(() => session, attachments, { text: '/compact' })
  // The report and the `now` message have gone out, while "/compact" was sent without `now` and is
  // held.
  expect(agent().sent).toHaveLength(2)
  expect(agent().verbatim).toEqual(['a report'])

  const next = openSession({ db, cwd })
  restoreHeld(next.session)
  // The mention is sent again and still not as verbatim, so what was typed must survive in the
  // database.
  expect(next.agent()).toMatchObject({ sent: [{ text: 'see @a.txt' }], verbatim: [] })
})
