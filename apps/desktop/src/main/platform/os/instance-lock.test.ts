/*
 * Runs the instance lock in real processes, since it has to work between separate starts of a
 * program. `START` is bundled once into a script, and `start` spawns it on the current test's data
 * folder and reads its output: first whether it holds the lock, then the pids of later starts. The
 * last test also calls `takeInstanceLock` in the test process itself, to see its error.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmod, mkdtemp, readFile, rm } from 'node:fs/promises'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { takeInstanceLock } from './instance-lock'

/** Prints "held" or "not held". Each further line of its output is the data of a later start. */
const START = `
  import { writeFileSync } from 'node:fs'
  import { takeInstanceLock } from './instance-lock'
  import { startSuccessor, waitForPredecessor } from './relaunch'
  const [, program, data, role] = process.argv
  await waitForPredecessor()
  const lock = await takeInstanceLock(data, { pid: process.pid }, (data) => console.log(data.pid))
  console.log(lock ? 'held' : 'not held')
  if (role === 'leaves') {
    startSuccessor(process.execPath, [program, data, 'succeeds'])
    setTimeout(() => process.exit(), 500)
  } else if (role === 'succeeds') {
    writeFileSync(data + '/successor', lock ? 'held' : 'not held')
    process.exit() // nobody else would end it
  } else if (lock) setInterval(() => {}, 1000)
`

let program: string
let data: string
let children: ChildProcess[] = []

beforeAll(async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'pelmoria-start-'))
  program = path.join(folder, 'start.mjs')
  const resolveDir = fileURLToPath(new URL('.', import.meta.url))
  // The children run under plain Node.js, so the TypeScript modules that `START` imports are
  // bundled into one file. `resolveDir` lets its relative imports resolve, as code from stdin has
  // no folder of its own.
  await build({
    stdin: { contents: START, resolveDir, loader: 'ts' },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  })
  // Vitest runs a function returned from `beforeAll` after the last test.
  return () => rm(folder, { recursive: true })
})

beforeEach(async () => {
  data = await mkdtemp(path.join(tmpdir(), 'pelmoria-lock-'))
})

afterEach(async () => {
  for (const child of children) await end(child)
  children = []
  await rm(data, { recursive: true })
})

interface Start {
  child: ChildProcess
  lines: string[]
  /** Resolves with whether this start holds the lock. */
  held: Promise<boolean>
}

function start(role = ''): Start {
  const child = spawn(process.execPath, [program, data, role], { stdio: ['ignore', 'pipe', 'inherit'] })
  children.push(child)
  const lines: string[] = []
  const held = new Promise<boolean>((resolve) => {
    // One chunk may carry several lines, for example "held" and the first pid, so it is split
    // before the search. Resolving `held` again has no effect.
    child.stdout.on('data', (text: Buffer) => {
      lines.push(...String(text).trim().split('\n'))
      if (lines.includes('held')) resolve(true)
      if (lines.includes('not held')) resolve(false)
    })
  })
  return { child, lines, held }
}

async function end(child: ChildProcess): Promise<void> {
  // A child that has already ended emits no further "exit", so waiting for one would hang. After a
  // signal `exitCode` stays null and only `signalCode` is set.
  if (child.exitCode !== null || child.signalCode !== null) return
  child.kill('SIGKILL')
  await once(child, 'exit')
}

test('of many starts at once exactly one holds the lock, and it hears all the others', async () => {
  // Both rounds use the same data folder. The first ends by killing its holder, which gets no
  // chance to clean up, so the second round starts from what that left behind.
  for (const left of ['nothing', 'the socket of a killed holder']) {
    const starts = Array.from({ length: 20 }, () => start())
    const held = await Promise.all(starts.map((one) => one.held))
    expect(held.filter(Boolean), left).toHaveLength(1)
    const [holder] = starts.filter((_, index) => held[index])
    const others = starts.filter((one) => one !== holder).map(({ child }) => String(child.pid))
    // With 20 starts, 19 pids must arrive. Their order is open, so both lists are sorted, and a
    // pid may be printed after its sender's "not held", hence the poll.
    await expect.poll(() => holder?.lines.filter((line) => line !== 'held').sort()).toEqual(others.sort())
    for (const { child } of starts) await end(child)
  }
}, 60_000)

test('a successor waits until its predecessor has gone, and then holds the lock', async () => {
  const old = start('leaves')
  expect(await old.held).toBe(true)
  // Rejects until the successor has written its file; the poll then tries again.
  const readSuccessor = () => readFile(path.join(data, 'successor'), 'utf8')
  await expect.poll(readSuccessor, { timeout: 10_000 }).toBe('held')
  // A successor that had not waited would have met the living holder, which would have printed its
  // pid here.
  expect(old.lines).toEqual(['held'])
})

test.skipIf(process.platform === 'win32')('the holder ignores a line that is no JSON', async () => {
  const holder = start()
  await holder.held
  const stranger = connect(path.join(data, 'instance', 'lock'))
  // `resume` discards whatever the holder answers; unread data would keep "close" from coming.
  await once(stranger.end('GET / HTTP/1.1\n').resume(), 'close')
  const second = start()
  expect(await second.held).toBe(false)
  await expect.poll(() => holder.lines).toEqual(['held', String(second.child.pid)])
})

test.skipIf(process.platform !== 'linux')('a data folder that refuses new files is named', async () => {
  const expectRefusal = (folder: string) =>
    expect(takeInstanceLock(folder, {}, () => {})).rejects.toThrow(
      new RegExp(`^데이터 폴더에 쓸 수 없어요.*: ${folder}$`),
    )
  await expectRefusal('/sys/kernel') // refuses them to everybody

  // Leaves a lock file in the data folder, so that the refusal is also tested where an earlier
  // holder was killed.
  const killed = start()
  await killed.held
  await end(killed.child)
  const folder = path.join(data, 'instance')
  // The lock file itself is open to everybody and the data folder can be entered, so that after
  // the change of user only the missing write permission on `instance` stands in the way.
  await chmod(path.join(folder, 'lock'), 0o777)
  await chmod(folder, 0o555)
  await chmod(data, 0o755)
  const isRoot = process.geteuid?.() === 0 // who may write everywhere
  if (isRoot) process.seteuid?.('nobody')
  try {
    await expectRefusal(data)
  } finally {
    // The user is restored first, because "nobody" may not change the mode of this folder. Without
    // write permission on it, `afterEach` could not delete its contents.
    if (isRoot) process.seteuid?.(0)
    await chmod(folder, 0o700)
  }
})
