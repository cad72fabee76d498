import { createRequire } from 'node:module'

const require = createRequire(import.meta.url)

/** Options of the C function `mallopt`, with their values in bytes. */
const LIMITS = [
  [-3, 256 * 1024], // M_MMAP_THRESHOLD: larger blocks go back to the system as soon as they are freed
  [-1, 512 * 1024], // M_TRIM_THRESHOLD: free memory at the end of a thread's heap goes back when it is longer than this
]

/**
 * Makes the C library of Linux return freed memory to the system. By default the library raises these `LIMITS` whenever
 * a larger block is freed. Every thread then keeps what it frees: hundreds of megabytes after some pictures or a film.
 * We set them when the first worker thread starts, to keep the start of the application fast.
 */
export const returnFreedMemory = (): void => {
  if (process.platform === 'linux') process.once('worker', setLimits)
}

const setLimits = (): void => {
  try {
    const koffi: typeof import('koffi').default = require('koffi') // Node.js itself has no call for this
    const mallopt = koffi.load(null).func('int mallopt(int, int)')
    for (const [setting, bytes] of LIMITS) mallopt(setting, bytes)
  } catch {
    // Another C library, which has no `mallopt`.
  }
}
