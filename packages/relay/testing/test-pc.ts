import { onTestFinished, vi } from 'vitest'
import type { RelayHostDeps } from '../src'
import { startHostedPc } from './hosted-pc'

/** A hosted PC that ends with the test. `warnings` are its console lines. */
export const testPc = async (changes?: Partial<RelayHostDeps>) => {
  const warnings: string[] = []
  const warn = vi.spyOn(console, 'warn').mockImplementation((line) => warnings.push(line))
  const pc = await startHostedPc(changes)
  onTestFinished(async () => {
    await pc.close()
    warn.mockRestore()
  })
  return { ...pc, warnings }
}

export type TestPc = Awaited<ReturnType<typeof testPc>>

/** Waits by turns of the event loop, so that it also serves while the test holds the timers. */
export const until = async (condition: () => unknown): Promise<void> => {
  const deadline = performance.now() + 15_000
  while (!condition()) {
    if (performance.now() > deadline) throw new Error(`Never came true: ${condition}`)
    await new Promise(setImmediate)
  }
}

/** From now on timeouts pass only when the test advances them. Sockets go on working. */
export const holdTimers = (): void => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}

/** A promise that the test settles. */
export const gate = () => {
  let open = () => {}
  const opened = new Promise<void>((resolve) => {
    open = resolve
  })
  return { open, opened }
}
