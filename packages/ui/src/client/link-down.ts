import { NOT_REACHED } from '@pelmoria/contract'

/** Whether a call to another PC failed on the way. That PC may have done what it asked for. */
export const isLinkDown = (error: unknown): boolean => {
  const { code } = (error ?? {}) as { code?: unknown }
  return code === 'disconnected' || code === 'timeout'
}

/** Whether it failed so without having left, so that the other PC cannot have done it. */
export const neverLeft = (error: unknown): boolean => error instanceof Error && error.message === NOT_REACHED
