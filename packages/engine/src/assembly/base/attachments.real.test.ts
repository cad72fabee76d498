/*
 * Sends a picture and an uploaded file with one message and follows both to the real agent. The
 * scripted model opens the path it finds in the message, so its answer holds the file's text only
 * if upload and reading worked. Finally both are read back by the ids in the history.
 */
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../../testing/open-engine'
import { PIXEL } from '../../../testing/pixel'
import { realClaude } from '../../../testing/real-claude'

test('the real agent sees the picture of a message and opens the file that was uploaded for it', async () => {
  const { root, model, startChild } = await realClaude(({ text, results }) => {
    // The path is what follows `bytes): ` up to the end of the line, or empty if nothing matches.
    const [, file_path = ''] = /bytes\): (.+)/.exec(text) ?? []
    return results.length === 0 ? { tool: 'Read', input: { file_path } } : `It says ${results[0]}`
  })
  const engine = openEngine(root, { startChild })

  // The size is that of `blue bird`, 4 + 1 + 4 bytes, so the single chunk at offset 0 completes
  // the upload.
  const { id } = await engine.call('upload.begin', { name: 'a.txt', mediaType: 'text/plain', size: 9 })
  const data = Buffer.from('blue bird').toString('base64')
  await engine.call('upload.chunk', { id, offset: 0, data })
  const sent = await engine.call('zun.send', { text: 'what is it', images: [PIXEL], uploads: [id] })
  expect(sent.files).toBe(1)

  const { messages } = await vi.waitFor(async () => {
    const history = await engine.call('zun.history', {})
    expect(history.messages.at(-1)?.text).toMatch(/^It says .*blue bird/)
    return history
  }, 50_000)
  expect(JSON.stringify(model.requests[0]?.messages)).toContain(PIXEL.data)

  const { images, files } = messages[0]?.meta ?? {}
  expect(await engine.call('attachment.read', { id: String(images?.[0]?.id) })).toEqual(PIXEL)
  expect(await engine.call('attachment.file', { id: String(files?.[0]?.id) })).toMatchObject({ data })
})
