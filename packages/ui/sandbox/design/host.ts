import type { DesignMessage } from '@pelmoria/contract'

/** Stored before the design runs, since its scripts may declare their own `parent`. */
export const host = parent

export const postToHost = (message: DesignMessage) =>
  host.postMessage({ source: 'pelmoria-design', ...message }, '*')
