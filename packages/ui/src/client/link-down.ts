/** Whether a call to another PC failed on the way. That PC may have done what it asked for. */
export const isLinkDown = (error: unknown): boolean => {
  const { code } = (error ?? {}) as { code?: unknown }
  return code === 'disconnected' || code === 'timeout'
}
