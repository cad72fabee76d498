import { createRequire } from 'node:module'

const require = createRequire(import.meta.url)

/** Settings of `mallopt`, and their values in bytes. */
const LIMITS = [
  [-3, 256 * 1024], // M_MMAP_THRESHOLD: larger blocks go back to the system as soon as they are freed
  [-1, 512 * 1024], // M_TRIM_THRESHOLD: so does the end of a thread's memory that is free and longer than this
]

/**
 * Left to itself, the C library of Linux raises these limits with the sizes that it meets, and every thread keeps what
 * it has freed: hundreds of megabytes after some pictures or a film. They are set when the next thread starts, since
 * the start of the application has no time for it.
 */
export const returnFreedMemory = (): void => {
  if (process.platform === 'linux') process.once('worker', setLimits)
}

const setLimits = (): void => {
  try {
    const koffi: typeof import('koffi').default = require('koffi') // Node itself has no call for this
    const mallopt = koffi.load(null).func('int mallopt(int, int)')
    for (const [setting, bytes] of LIMITS) mallopt(setting, bytes)
  } catch {
    // Another C library, which has no such call.
  }
}
