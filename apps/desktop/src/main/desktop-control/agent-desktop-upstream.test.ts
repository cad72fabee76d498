import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { startAgentDesktop } from '@pelmoria/stand-ins/agent-desktop'
import { expect, onTestFinished, test } from 'vitest'
import { AgentDesktopUpstream } from './agent-desktop-upstream'
import { windowsIn } from './upstream-results'

const setUp = async () => {
  const program = await startAgentDesktop()
  const up = new AgentDesktopUpstream(program.bin)
  onTestFinished(() => up.close().then(program.close))
  return { program, up }
}

test('callers share one plain and one headed instance, which end for good at the close', async () => {
  const { program, up } = await setUp()
  // Both calls start before any connection exists, so they must share the one that is still being
  // made.
  const [tools, windows] = await Promise.all([up.list(), up.call('desktop_list_windows', {}, false)])
  expect(tools.map(({ name }) => name)).toContain('desktop_batch') // from the last page of the tool list
  expect(windowsIn(windows).map(({ title }) => title)).toEqual(['장보기', '로그인'])
  expect(program.running()).toBe(1)

  await up.call('desktop_mouse_click', { xy: '1,1' }, true)
  expect(program.calls.map(({ headed }) => headed)).toEqual([false, true])

  await up.close()
  await expect(up.list()).rejects.toThrow('closed')
  await expect.poll(program.running).toBe(0)
})

test('an instance that dies fails its call, and the next call starts another', async () => {
  const { program, up } = await setUp()
  program.answers.press = program.kill
  await expect(up.call('desktop_press', {}, false)).rejects.toThrow('Connection closed')
  expect(windowsIn(await up.call('desktop_list_windows', {}, false))).toHaveLength(2)
})

test('a program that never answers does not hold up the close', async () => {
  const bin = path.join(tempFolder(), 'mute')
  // The script swallows all input, so the handshake of the client never completes.
  writeFileSync(bin, '#!/bin/sh\nexec cat > /dev/null\n', { mode: 0o755 })
  const up = new AgentDesktopUpstream(bin)
  // The expectation is attached before the close, so that the rejection has a handler when it
  // comes.
  const listed = expect(up.list()).rejects.toThrow('closed')
  // Leaves time for the child process to start, so that the close meets a client that is still
  // connecting.
  await setTimeout(200)
  await up.close()
  await listed
})

test('a program that cannot start fails the call', async () => {
  await expect(new AgentDesktopUpstream('/no/such/program').list()).rejects.toThrow('ENOENT')
})
