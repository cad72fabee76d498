/*
 * Checks with real processes that `run` outlasts its command: the test starts `caller`, which runs
 * `tidiesUp` and passes its output on to standard error.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'

const module = fileURLToPath(new URL('./run.mjs', import.meta.url))
const tidiesUp = `process.on('SIGTERM', () => setTimeout(() => { console.log('tidied up'); process.exit() }, 100)); console.log('at work'); setInterval(() => {}, 1000)`
const caller = `
  const { run } = await import(${JSON.stringify(module)})
  await run(process.execPath, ['-e', ${JSON.stringify(tidiesUp)}]).catch(({ message }) => console.error(message))`

test('told to end, it waits until the command that it runs has tidied up', async () => {
  const program = spawn(process.execPath, ['--input-type=module', '-e', caller])
  let output = ''
  program.stderr.setEncoding('utf8').on('data', (text: string) => {
    // The first output proves that the command already handles SIGTERM, since it prints 'at work'
    // after adding its handler.
    if (!output) program.kill('SIGTERM')
    output += text
  })
  await once(program, 'close')
  // 'Stopped.' comes last because `run` rejects only once the command has closed.
  expect(output).toBe('at work\ntidied up\nStopped.\n')
})
