let shelf: ShadowRoot | undefined

const openShelf = (): ShadowRoot => {
  const box = document.createElement('div')
  box.inert = true
  box.style.cssText = 'position: fixed; width: 0; height: 0; overflow: clip; visibility: hidden'
  document.body.append(box)
  return box.attachShadow({ mode: 'closed' })
}

/**
 * Hides an iframe without ending its page, which removing it from the document would do. Returns false if the browser
 * cannot do this: Chromium can since version 133.
 */
export const shelve = (frame: HTMLIFrameElement): boolean => {
  if (!frame.isConnected || !('moveBefore' in frame)) return false
  const { offsetWidth, offsetHeight } = frame
  frame.blur() // otherwise it would go on receiving keys
  shelf ??= openShelf()
  shelf.moveBefore(frame, null)
  // Keep its size: with another width its text would wrap differently, and its page would scroll.
  Object.assign(frame.style, { width: `${offsetWidth}px`, height: `${offsetHeight}px` })
  return true
}
