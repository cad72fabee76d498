/*
 * Sends one message with an inline picture and an uploaded text file to the real agent program,
 * with a scripted model behind it. The model takes the file's path from the prompt, has the agent
 * read it and repeats what came back, so the answer proves that the file was really opened.
 * Afterwards both attachments are read back by the ids in the history.
 */
import { realpathSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ProgramNotes } from '../agents'
import { systemClock } from '../core'
import { claudeProgram } from '../testing/claude-program'
import { startModelServer } from '../testing/model-server'
import { PIXEL } from '../testing/pixel'
import { tempFolder } from '../testing/temp-db'
import { ClaudeAgents } from './claude-agents'
import { createEngine } from './create-engine'

test('the real agent sees the picture of a message and opens the file that was uploaded for it', {
  timeout: 20_000,
}, async () => {
  const root = realpathSync(tempFolder())
  const model = await startModelServer(({ text, results }) => {
    // Takes the rest of the line after `bytes): `, so `(9 bytes): /tmp/a.txt` gives `/tmp/a.txt`;
    // without a match the path is empty.
    const [, file_path = ''] = /bytes\): (.+)/.exec(text) ?? []
    return results.length === 0 ? { tool: 'Read', input: { file_path } } : `It says ${results[0]}`
  })
  const claude = new ClaudeAgents(systemClock, new ProgramNotes(path.join(root, 'agents')), claudeProgram())
  const engine = createEngine({
    dataDir: path.join(root, 'data'),
    pcId: 'pc',
    deps: {
      zunDir: path.join(root, 'assistant'),
      userConfigDir: path.join(root, 'account'),
      startChild: (options) =>
        claude.startChild({ ...options, env: { ...options.env, ...model.claudeEnv(root) } }),
    },
  })
  onTestFinished(async () => {
    await engine.stop()
    await model.close()
  })

  // The size is the byte length of `blue bird`, 4 + 1 + 4 = 9, so one chunk at offset 0 completes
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
  }, 15_000)
  // The first request is made before any tool has run, so the picture must have come with the
  // message itself.
  expect(JSON.stringify(model.requests[0]?.messages)).toContain(PIXEL.data)

  const { images, files } = messages[0]?.meta ?? {}
  expect(await engine.call('attachment.read', { id: String(images?.[0]?.id) })).toEqual(PIXEL)
  expect(await engine.call('attachment.file', { id: String(files?.[0]?.id) })).toMatchObject({ data })
})
