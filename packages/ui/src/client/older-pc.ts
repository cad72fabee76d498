import { PC_ONLY_ERROR } from '@pelmoria/contract'

/** Whether a call failed because the PC's application is older than this page and does not offer the method. */
export const olderPc = (error: unknown): boolean => {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown }
  return code === 'pc_only' || message === PC_ONLY_ERROR || /unknown[ _]method|pc_only/i.test(String(message))
}
