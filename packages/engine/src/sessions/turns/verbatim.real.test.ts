/*
 * Talks to the real agent program and looks at what reaches the model. Each mention points to a
 * file that exists and holds known words, so a mention that was followed shows up as "words of
 * ..." in the request.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { realClaude } from '../../../testing/real-claude'
import { openSession } from '../../../testing/session-fixture'

test('the real program follows "@path" and "/command" only in what the person typed', async () => {
  const { root, startChild, model } = await realClaude({ read: ['Done.'] })
  const { session } = openSession({ startChild })
  onTestFinished(() => session.close())
  const mention = (name: string) => {
    writeFileSync(join(root, name), `words of ${name}`)
    return `read @${join(root, name)} please`
  }
  const heard = async () => {
    await vi.waitFor(() => expect(session).toMatchObject({ phase: 'idle', busy: false }), 30_000)
    return JSON.stringify(model.requests.at(-1)?.messages)
  }

  session.receive(mention('diary'), 'mate/agent')
  // The program may read these two as one message.
  session.send(mention('keys'), { now: true })
  session.send('and read on', { now: true, typed: true })
  session.send('/clear read this', { tag: 'report' })
  // The one mention sent as typed, so "letter" is the only file whose words may appear; "diary"
  // and "keys" must stay plain text.
  session.send(mention('letter'), { typed: true })

  // The last request repeats the earlier messages, so one look covers them all.
  const all = await heard()
  for (const text of ['diary please', 'keys please', '/clear read this']) expect(all).toContain(text)
  expect(all.match(/words of \w+/g)).toEqual(['words of letter'])
})
