import { execFileSync } from 'node:child_process'
import { type CpuInfo, cpus, freemem, totalmem } from 'node:os'
import { type Clock, systemClock, type Timer } from '../core'
import type { MemoryReading } from './capacity'

const SAMPLE_MS = 5000
const SAMPLES = 3
const VM_STAT_MS = 2000

/**
 * Available memory in bytes from the output of macOS's `vm_stat`. The system's own "free" value leaves out memory that
 * can be reclaimed.
 */
export const parseVmStat = (output: string): number => {
  const pageSize = Number(/page size of (\d+) bytes/.exec(output)?.[1] ?? 4096)
  const pages = ['free', 'inactive', 'speculative', 'purgeable'].map((name) =>
    Number(new RegExp(`Pages ${name}:\\s+(\\d+)`).exec(output)?.[1] ?? 0),
  )
  return pages.reduce((sum, count) => sum + count, 0) * pageSize
}

/** Available memory in bytes. */
export const availableMemory = (): number => {
  if (process.platform !== 'darwin') return freemem()
  try {
    return parseVmStat(execFileSync('vm_stat', { encoding: 'utf8', timeout: VM_STAT_MS }))
  } catch {
    return freemem()
  }
}

const processorTimes = (cores: readonly CpuInfo[]): { idle: number; total: number } => {
  const sum = { idle: 0, total: 0 }
  for (const { times } of cores) {
    sum.idle += times.idle
    sum.total += times.user + times.nice + times.sys + times.idle + times.irq
  }
  return sum
}

/** Measures the machine's processor load. Sampling starts with the first reading. */
export class MachineLoad {
  private readonly shares: number[] = []
  private previous: { idle: number; total: number } | undefined
  private timer: Timer | undefined

  constructor(
    private readonly clock: Clock = systemClock,
    private readonly cores: () => readonly CpuInfo[] = cpus,
  ) {}

  /** The free memory, and the average processor load of the latest samples. */
  readMemory(): MemoryReading {
    if (!this.timer) this.sample()
    const { shares } = this
    const cpu = shares.length ? shares.reduce((sum, share) => sum + share, 0) / shares.length : null
    return { available: availableMemory(), total: totalmem(), cpu }
  }

  stop(): void {
    if (this.timer) this.clock.clearTimeout(this.timer)
    this.timer = undefined
  }

  private sample(): void {
    const now = processorTimes(this.cores())
    const before = this.previous
    if (before && now.total > before.total) {
      this.shares.push(1 - (now.idle - before.idle) / (now.total - before.total))
      this.shares.splice(0, this.shares.length - SAMPLES) // keep only the latest samples
    }
    this.previous = now
    this.timer = this.clock.setTimeout(() => this.sample(), SAMPLE_MS)
    this.timer.unref?.()
  }
}
