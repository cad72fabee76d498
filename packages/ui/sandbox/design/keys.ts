/*
 * Translates a key press into a shortcut for the host, depending on mode, modifiers and selection.
 * With undefined, the caller leaves the press to the page.
 */
import { type DesignMode, FRAME_KEYS, type FrameKey, letterOf } from '@pelmoria/contract'

type Press = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** The host's shortcut for a key press, if there is one. */
export const frameKeyOf = (press: Press, mode: DesignMode, hasSelection: boolean): FrameKey | undefined => {
  if (mode !== 'pick' && mode !== 'edit') return undefined
  const { key, altKey, shiftKey } = press
  const command = press.ctrlKey || press.metaKey
  const letter = letterOf(press)
  if (key === 'Escape') return 'escape'
  // Tested after Escape, so Alt+Escape still counts as Escape.
  if (altKey) return undefined
  if (letter === 'c' && !command) return 'comment'
  if (mode === 'pick') return undefined
  if (command) {
    if (letter === 'z') return shiftKey ? 'redo' : 'undo'
    return letter === 'y' && !shiftKey ? 'redo' : undefined
  }
  if (letter === 'i') return 'panel'
  // Without a selection, arrow keys stay with the page, for example to scroll it.
  return hasSelection && key.startsWith('Arrow') ? FRAME_KEYS.find((known) => known === key) : undefined
}
