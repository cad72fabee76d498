// @ts-nocheck -- runs in a page, and the process is compiled without the types of one

/** The origin of the document that keys go to now; null when that is a frame of another site. */
export function keySite() {
  const focusedIn = (root) => {
    const focused = root.activeElement
    return focused?.shadowRoot?.activeElement ? focusedIn(focused.shadowRoot) : focused
  }
  // The browser's viewer of PDF files is a frame of its own.
  if (document.contentType === 'application/pdf') return self.origin
  for (let inside = document; inside; ) {
    const focused = focusedIn(inside)
    if (!/^(?:i?frame|object|embed)$/.test(focused?.localName)) return self.origin
    inside = focused.contentDocument
  }
  return null
}
