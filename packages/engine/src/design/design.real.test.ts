/*
 * Sends one /design message through an engine and an agent whose model is scripted, then checks
 * that the screens are announced and listed. The script finds the folder in the prompt, writes a
 * screen per step and closes with a short answer, while the test approves every request.
 */
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { realClaude } from '../../testing/real-claude'

const SCREENS = ['01-home.html', '02-signup.html', '10-done.html']

test('"/design" reaches the real agent as its instructions, and the screens that it writes are reported', async () => {
  // The model knows the folder only from the instructions.
  const { root, model, startChild } = await realClaude(({ text, results }) => {
    // Matches the wording of the prompt's first line. Without a match the folder is undefined, and
    // the model answers at once without writing.
    const [, dir] = /one complete HTML file in (.+)\/ \(/.exec(text) ?? []
    // The number of tool results picks the next file: none gives 01-home.html, and three give
    // undefined, which ends the turn.
    const name = SCREENS[results.length]
    const content = `<!doctype html><meta name="pelmoria-frame" content="width=390,group=가입 흐름"><h1>${name}</h1>`
    return dir && name ? { tool: 'Write', input: { file_path: `${dir}/${name}`, content } } : '만들었어요'
  })
  const engine = openEngine(root, { startChild })
  const changed: string[] = []
  engine.onEvent((event) => {
    if (event.type === 'design.changed') changed.push(event.sessionKey)
    if (event.type === 'approval.requested')
      void engine.call('approval.decide', { id: event.approval.id, decision: 'approve' })
  })

  await engine.call('zun.send', { text: '/design 가입 화면' })
  const { key, messages } = await vi.waitFor(async () => {
    const history = await engine.call('zun.history', {})
    expect(history.messages.at(-1)?.text).toBe('만들었어요')
    return history
  }, 50_000)
  // The history keeps what the person typed, not the expanded prompt.
  expect(messages[0]?.text).toBe('/design 가입 화면')
  expect(JSON.stringify(model.requests[0]?.messages)).toContain("The person's request: 가입 화면")

  // Nothing has listed the folder yet: the message alone started the watch.
  await vi.waitFor(() => expect(changed).toContain(key))
  const { frames } = await engine.call('design.list', { sessionKey: key })
  expect(frames).toMatchObject(SCREENS.map((name) => ({ name, width: 390, group: '가입 흐름' })))
})
