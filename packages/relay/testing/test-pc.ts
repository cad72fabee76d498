import { onTestFinished, vi } from 'vitest'
import type { RelayHostDeps } from '../src'
import { startHostedPc } from './hosted-pc'

/** A hosted PC that is stopped when the test ends. `warnings` collects its console output. */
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

/** Waits for the condition. It checks on each turn of the event loop, so that it works with fake timers too. */
export const until = async (condition: () => unknown): Promise<void> => {
  const deadline = performance.now() + 15_000
  while (!condition()) {
    if (performance.now() > deadline) throw new Error(`Never came true: ${condition}`)
    await new Promise(setImmediate)
  }
}

/** Fakes timeouts: they fire only when the test advances them. Sockets still work. */
export const useFakeTimeouts = (): void => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}

/** A promise that the test resolves. */
export const gate = () => {
  let open = () => {}
  const opened = new Promise<void>((resolve) => {
    open = resolve
  })
  return { open, opened }
}
