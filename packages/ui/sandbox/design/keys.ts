import { type DesignMode, FRAME_KEYS, type FrameKey } from '@pelmoria/contract'

type Press = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** A Korean keyboard gives "ㅊ" for C, so the key's place counts where it gives no Latin letter. */
const letterOf = ({ key, code }: Press): string | undefined =>
  (/^[a-z]$/i.test(key) ? key : /^\p{L}$/u.test(key) ? /^Key(.)$/.exec(code)?.[1] : undefined)?.toLowerCase()

/** What a key means to the host, if anything. */
export const frameKeyOf = (press: Press, mode: DesignMode, hasSelection: boolean): FrameKey | undefined => {
  if (mode !== 'pick' && mode !== 'edit') return undefined
  const { key, altKey, shiftKey } = press
  const command = press.ctrlKey || press.metaKey
  const letter = letterOf(press)
  if (key === 'Escape') return 'escape'
  if (altKey) return undefined
  if (letter === 'c' && !command) return 'comment'
  if (mode === 'pick') return undefined
  if (command) {
    if (letter === 'z') return shiftKey ? 'redo' : 'undo'
    return letter === 'y' && !shiftKey ? 'redo' : undefined
  }
  if (letter === 'i') return 'panel'
  return hasSelection && key.startsWith('Arrow') ? FRAME_KEYS.find((known) => known === key) : undefined
}
