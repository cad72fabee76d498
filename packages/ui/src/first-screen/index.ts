import { CHAT_EXPECTED } from './names'

const firstScreen = () => document.getElementById('first-screen')

/**
 * Moves the first screen's field into `place`, where it becomes an ordinary message box. Undefined if it is gone. Only
 * `moveBefore` leaves a field its focus and the syllable that is being composed in it: Chromium has it since version 133.
 */
export const takeFirstField = (place: Element): HTMLTextAreaElement | undefined => {
  const field = firstScreen()?.querySelector('textarea')
  if (!field) return undefined
  if ('moveBefore' in place) place.moveBefore(field, null)
  else (place as Element).append(field)
  return field
}

/** Removes the first screen. The next start shows it again if this one has led to the chat. */
export const endFirstScreen = (toChat: boolean): void => {
  firstScreen()?.remove()
  try {
    if (toChat) localStorage.setItem(CHAT_EXPECTED, '')
    else localStorage.removeItem(CHAT_EXPECTED)
  } catch {
    // The storage is full, so the next start has no first screen.
  }
}
