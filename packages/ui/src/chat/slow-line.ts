/** Over a bad line to another PC, what has left the page may take this long and far longer. */
export const SLOW_MS = 1000
