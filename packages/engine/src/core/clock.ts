/** The time as services see it; tests bring their own. */
export interface Clock {
  now(): number
  setTimeout(run: () => void, ms: number): Timer
  clearTimeout(timer: Timer): void
}

/** A running timer; `unref` lets the process end while it waits. */
export interface Timer {
  unref?(): unknown
}

/** Whether the time lies within the last `ms`. One in the future, as after the clock was set back, does not. */
export const isRecent = (time: number, ms: number, clock: Clock): boolean => {
  const age = clock.now() - time
  return age >= 0 && age < ms
}

export const systemClock: Clock = {
  now: () => Date.now(),
  setTimeout: (run, ms) => setTimeout(run, ms),
  clearTimeout: (timer) => clearTimeout(timer as NodeJS.Timeout),
}
