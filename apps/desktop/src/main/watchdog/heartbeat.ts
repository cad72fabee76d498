export const TICK_MS = 1000

/** The indexes of the shared array: the time of the latest tick, and one of `STATES`. */
export const BEAT = 0
export const STATE = 1

/** The machine is asleep, a window of the application has the focus, or none has. */
export const STATES = { asleep: 0n, active: 1n, background: 2n }

/** Memory that the main thread writes and the watchdog thread reads. */
export const newHeartbeat = (): BigInt64Array =>
  new BigInt64Array(new SharedArrayBuffer(2 * BigInt64Array.BYTES_PER_ELEMENT))

/** The time in milliseconds. Monotonic, and the same in both threads. */
export const heartbeatClock = (): number => performance.timeOrigin + performance.now()
