import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { expect, test } from 'vitest'
import { returnFreedMemory } from './freed-memory'

const MB = 2 ** 20

const threadWith = (buffers: number, size: number) =>
  once(
    new Worker(`Array.from({ length: ${buffers} }, () => Buffer.alloc(${size}, 1))`, { eval: true }),
    'exit',
  )

test.runIf(process.platform === 'linux')('what a thread has freed goes back to the system', async () => {
  await threadWith(1, 31 * MB) // by default, the library would keep blocks of up to this size from now on
  returnFreedMemory()
  const before = process.memoryUsage.rss()
  await threadWith(50, MB)
  expect(process.memoryUsage.rss() - before).toBeLessThan(25 * MB)
})
