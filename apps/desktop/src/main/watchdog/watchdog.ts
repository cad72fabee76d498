import { Worker } from 'node:worker_threads'
import { appendCapped, BACKGROUND, HANG_LOG_MAX, withTime } from './hang-log'
import { BEAT, STATE, STATES, TICK_MS } from './heartbeat'

const SILENCE_MS = 4000
const RULES = { BEAT, STATE, STATES, TICK_MS, BACKGROUND, HANG_LOG_MAX, REPEAT_MS: 30_000 }

interface WatchdogData {
  beat: BigInt64Array
  file: string
  afterMs: number
  rules: typeof RULES
}

/** Starts a thread that reports a blocked main thread while it is still blocked. Undefined if it cannot be started. */
export const startWatchdog = (
  beat: BigInt64Array,
  file: string,
  afterMs = SILENCE_MS,
): Worker | undefined => {
  const workerData: WatchdogData = { beat, file, afterMs, rules: RULES }
  try {
    const worker = new Worker(`(${watch})()`, { eval: true, workerData })
    worker.on('error', (error) => appendCapped(file, withTime(`watchdog stopped: ${error}`), Infinity))
    worker.unref()
    return worker
  } catch {
    return undefined // the main thread still reports the block afterwards
  }
}

/** The thread's program. It is passed as text, so it must use only Node's globals. */
function watch(): void {
  const fs = process.getBuiltinModule('node:fs')
  const { beat, file, afterMs, rules }: WatchdogData =
    process.getBuiltinModule('node:worker_threads').workerData
  /** How long the main thread had been blocked at the last report. */
  let reportedMs = 0

  setInterval(() => {
    const blockedMs = Math.round(
      performance.timeOrigin + performance.now() - Number(Atomics.load(beat, rules.BEAT)),
    )
    const state = Atomics.load(beat, rules.STATE)
    if (blockedMs < afterMs || state === rules.STATES.asleep) {
      reportedMs = 0
      return
    }
    if (reportedMs !== 0 && blockedMs - reportedMs < rules.REPEAT_MS) return
    reportedMs = blockedMs
    const where = state === rules.STATES.background ? rules.BACKGROUND : ''
    const line = `${new Date().toISOString()} main process not answering for ${blockedMs}ms (still stuck)${where}\n`
    try {
      if ((fs.statSync(file, { throwIfNoEntry: false })?.size ?? 0) < rules.HANG_LOG_MAX)
        fs.appendFileSync(file, line)
    } catch {
      // There is no other place to log this.
    }
  }, rules.TICK_MS)
}
