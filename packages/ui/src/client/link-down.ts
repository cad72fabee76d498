import { NOT_REACHED } from '@pelmoria/contract'

/**
 * Whether a call to another PC failed because of the connection. That PC may have received it and done what it asked
 * for.
 */
export const isLinkDown = (error: unknown): boolean => {
  const { code } = (error ?? {}) as { code?: unknown }
  return code === 'disconnected' || code === 'timeout'
}

/** Whether the call failed before it was sent, so that the other PC cannot have received it. */
export const wasNotSent = (error: unknown): boolean => error instanceof Error && error.message === NOT_REACHED
