/** When sending takes longer than this, as over a bad connection to another PC, the person is told. */
export const SLOW_MS = 1000
