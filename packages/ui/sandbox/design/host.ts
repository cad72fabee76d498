import type { DesignMessage } from '@pelmoria/contract'

/** Kept from before the design runs, whose scripts may well declare a `parent` of their own. */
export const host = parent

export const tell = (message: DesignMessage) =>
  host.postMessage({ source: 'pelmoria-design', ...message }, '*')
