/*
 * A timer on the main thread measures how late its own ticks come, which reveals a block only once
 * it is over. Each tick also writes the time and state to shared memory, where an optional
 * watchdog thread can see a block while it lasts. Suspend and resume events keep sleep from being
 * taken for a block. Window and process events go to the same `log`.
 */
import type { AppWindow, DesktopPlatform } from '../platform'
import { BACKGROUND } from './hang-log'
import { BEAT, heartbeatClock, newHeartbeat, STATE, STATES, TICK_MS } from './heartbeat'
import { startWatchdog } from './watchdog'

/**
 * Counted beyond the interval, so a gap of 3000 ms between ticks is the first to be logged.
 */
const HELD_UP_MS = 2000

interface HangWatch {
  app: Pick<DesktopPlatform, 'onWindow' | 'onProcessGone'>
  power?: DesktopPlatform['power']
  /** Whether a window of the application has the focus. */
  active?(): boolean
  watchdog?: { file: string; afterMs?: number }
  log(message: string): void
  now?(): number
  /** Calls `run` at this interval; returns the stop function. */
  every?(run: () => void, ms: number): () => void
}

/** Logs when the main thread was blocked, a window stops answering or a process of the browser ends. */
export const watchHangs = (options: HangWatch): { stop(): void } => {
  const {
    app,
    power,
    active = () => true,
    watchdog,
    log,
    now = heartbeatClock,
    every = unrefInterval,
  } = options

  app.onWindow((window) => watchWindow(window, log, now))
  app.onProcessGone(({ name, reason, exitCode }) =>
    log(`${name} process gone: ${reason} (${exitCode ?? '?'})`),
  )

  const beat = newHeartbeat()
  let asleep = false
  // Set until the next tick, whose delay may include the sleep.
  let woke = false
  let lastTick = now()
  let state = STATES.active

  power?.onSuspend(() => {
    asleep = true
    // Stored at once, because the next tick may come only after the sleep and the watchdog would
    // take the old time for a block. Resuming leaves the stored state to the next tick.
    Atomics.store(beat, STATE, STATES.asleep)
  })
  power?.onResume(() => {
    asleep = false
    woke = true
  })

  const tick = () => {
    const time = now()
    const late = Math.round(time - lastTick - TICK_MS)
    lastTick = time
    if (late >= HELD_UP_MS && state !== STATES.asleep && !asleep && !woke) {
      log(`main process held up ${late}ms${state === STATES.background ? BACKGROUND : ''}`)
    }
    woke = false
    state = asleep ? STATES.asleep : active() ? STATES.active : STATES.background
    // The time goes in before the state. In the other order, the watchdog could see an awake state
    // beside a time from before the sleep.
    Atomics.store(beat, BEAT, BigInt(Math.round(time)))
    Atomics.store(beat, STATE, state)
  }
  // Gives the heartbeat a real time before the watchdog starts.
  tick()
  const stopTicks = every(tick, TICK_MS)
  const worker = watchdog && startWatchdog(beat, watchdog.file, watchdog.afterMs)

  return {
    stop: () => {
      stopTicks()
      // Without ticks the heartbeat grows old, so a watchdog left running would report a block.
      void worker?.terminate()
    },
  }
}

const watchWindow = (window: AppWindow, log: HangWatch['log'], now: () => number): void => {
  let since: number | undefined
  window.on('unresponsive', () => {
    since = now()
    log(`window not answering: ${window.title}`)
  })
  window.on('responsive', () => {
    log(`window answering again after ${since === undefined ? '?' : now() - since}ms: ${window.title}`)
    since = undefined
  })
}

const unrefInterval = (run: () => void, ms: number): (() => void) => {
  // Unreferenced, so the timer alone does not keep the process alive.
  const timer = setInterval(run, ms).unref()
  return () => clearInterval(timer)
}
