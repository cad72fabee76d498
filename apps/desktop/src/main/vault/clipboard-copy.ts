import { createHash } from 'node:crypto'
import type { DesktopPlatform } from '../platform'

const VAULT_CLEAR_MS = 30_000
const TOUCH_ID_REASON = '비밀 보관함의 값을 복사해요'

interface CopierDeps {
  clipboard: DesktopPlatform['clipboard']
  /** Given if the system can ask for the person's fingerprint. `prompt` rejects if they refuse. */
  touchId?: { canPrompt(): boolean; prompt(reason: string): Promise<void> }
}

const hashOf = (text: string): string => createHash('sha256').update(text).digest('hex')

/** Copies a secret to the clipboard and clears the clipboard after 30 seconds. Only the value's hash is kept. */
export const clipboardCopy = ({ clipboard, touchId }: CopierDeps) => {
  let copiedHash: string | undefined
  let writing = 0

  /** True also if this PC cannot ask for a fingerprint. */
  const confirmByFingerprint = async (): Promise<boolean> => {
    try {
      if (touchId?.canPrompt()) await touchId.prompt(TOUCH_ID_REASON)
      return true
    } catch {
      return false
    }
  }

  const clear = async (hash: string): Promise<void> => {
    if (copiedHash !== hash) return
    try {
      // If the clipboard cannot be read, it may still contain the secret. Windows returns line breaks as CR LF.
      const held = await clipboard.read().catch(() => undefined)
      const unchanged = held === undefined || [held, held.replaceAll('\r\n', '\n')].map(hashOf).includes(hash)
      if (unchanged && copiedHash === hash) await clipboard.clear()
    } catch (error) {
      console.error('[pelmoria] the clipboard could not be cleared', error)
    }
    if (copiedHash === hash) copiedHash = undefined
  }

  return {
    /** Resolves with false if the person refused. */
    async copy(value: string): Promise<boolean> {
      if (!(await confirmByFingerprint())) return false
      const hash = hashOf(value)
      writing++
      try {
        await clipboard.write(value)
        copiedHash = hash
      } finally {
        writing--
      }
      setTimeout(() => void clear(hash), VAULT_CLEAR_MS).unref()
      return true
    },
    /** Called before a quit, after which nothing would clear the secret. */
    clear: async (): Promise<void> => {
      if (copiedHash) await clear(copiedHash)
    },
    /** Whether a secret may still be on the clipboard. */
    recent: (): boolean => copiedHash !== undefined || writing > 0,
  }
}
