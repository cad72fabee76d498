/** The current time and timers. Tests replace them. */
export interface Clock {
  now(): number
  setTimeout(run: () => void, ms: number): Timer
  clearTimeout(timer: Timer): void
}

/** `unref` lets the process end while the timer is running. */
export interface Timer {
  unref?(): unknown
}

/** Whether the time lies within the last `ms`. False for a time in the future, as after the clock was set back. */
export const isRecent = (time: number, ms: number, clock: Clock): boolean => {
  const age = clock.now() - time
  return age >= 0 && age < ms
}

/** Calls `run` once, after `ms`. Returns the function that cancels this. */
export const startTimer = (clock: Clock, ms: number, run: () => void): (() => void) => {
  const timer = clock.setTimeout(run, ms)
  timer.unref?.()
  return () => clock.clearTimeout(timer)
}

/** Calls `run` after every `ms`, also after it has thrown. Returns the function that ends this. */
export const repeat = (clock: Clock, ms: number, run: () => void): (() => void) => {
  let cancel: () => void
  const schedule = () => {
    cancel = startTimer(clock, ms, () => {
      schedule()
      run()
    })
  }
  schedule()
  return () => cancel()
}

export const systemClock: Clock = {
  now: () => Date.now(),
  setTimeout: (run, ms) => setTimeout(run, ms),
  clearTimeout: (timer) => clearTimeout(timer as NodeJS.Timeout),
}
