const STORED = 'pelmoria.setup.ready'

/** Whether this PC had everything when it was last looked at. */
export const wasReady = (): boolean => {
  try {
    return localStorage.getItem(STORED) === 'yes'
  } catch {
    return false // Nothing can be stored here, so every start looks first.
  }
}

export const noteReady = (ready: boolean): void => {
  try {
    if (ready) localStorage.setItem(STORED, 'yes')
    else localStorage.removeItem(STORED)
  } catch {
    // The next start looks again.
  }
}
