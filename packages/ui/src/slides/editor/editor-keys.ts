import { FRAME_KEYS, type FrameKey, letterOf } from '@pelmoria/contract'

type Press = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** The action for a key pressed outside the slide. The slide's frame reports its keys by the same names. */
export const editorKeyOf = (press: Press): FrameKey | 'duplicate' | 'delete' | undefined => {
  const { key, shiftKey } = press
  const letter = letterOf(press)
  if (key === 'Escape') return 'escape'
  if (press.altKey) return undefined
  if (press.ctrlKey || press.metaKey) {
    if (letter === 'z') return shiftKey ? 'redo' : 'undo'
    if (letter === 'y' && !shiftKey) return 'redo'
    return letter === 'd' && !shiftKey ? 'duplicate' : undefined
  }
  if (letter === 'i') return 'panel'
  if (letter === 'c') return 'comment'
  if (key === 'Backspace' || key === 'Delete') return 'delete'
  return FRAME_KEYS.find((known) => known === key)
}
