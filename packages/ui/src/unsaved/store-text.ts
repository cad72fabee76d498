/** Stores a text for the next windows, or removes an empty one. False without room: it then lives as long as the page. */
export const storeText = (name: string, text: string): boolean => {
  try {
    if (text) globalThis.window.localStorage.setItem(name, text)
    else globalThis.window.localStorage.removeItem(name)
    return true
  } catch {
    return false
  }
}
