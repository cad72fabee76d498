/*
 * Sends a real shell more text than its terminal takes at once, then compares the file that `cat`
 * wrote.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect } from 'vitest'
import { spawnPty } from './spawn-pty'

const test = testWith('/bin/sh')

test('a long paste waits for a program that is slow to read, and arrives whole', async () => {
  const cwd = tempFolder()
  const env = { PATH: String(process.env.PATH), LANG: 'C.UTF-8' }
  const pty = await spawnPty('/bin/sh', ['-c', 'sleep 0.3; cat > pasted'], { cwd, cols: 80, rows: 24, env })
  pty.onData(() => {})
  const ended = new Promise<void>((resolve) => pty.onExit(() => resolve()))
  // Each line has 20 × 10 + 1 = 201 bytes in UTF-8, so 402,000 in all.
  const text = `${'가나다 '.repeat(20)}\r`.repeat(2000)
  pty.write(text)
  // Ctrl+D at the start of a line ends the input of `cat`.
  pty.write('\x04')
  await ended
  expect(readFileSync(path.join(cwd, 'pasted'), 'utf8') === text.replaceAll('\r', '\n')).toBe(true)
})
