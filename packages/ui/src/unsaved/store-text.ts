/**
 * Stores a text for later windows, or removes an empty one. Returns false when there is no room: the text then lasts
 * only as long as the page.
 */
export const storeText = (name: string, text: string): boolean => {
  try {
    if (text) globalThis.window.localStorage.setItem(name, text)
    else globalThis.window.localStorage.removeItem(name)
    return true
  } catch {
    return false
  }
}
