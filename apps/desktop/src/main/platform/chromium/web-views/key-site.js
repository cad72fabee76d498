// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/** The origin of the document that has the keyboard focus; null for a frame of another site. */
export function keySite() {
  const focusedIn = (root) => {
    const focused = root.activeElement
    return focused?.shadowRoot?.activeElement ? focusedIn(focused.shadowRoot) : focused
  }
  // A PDF file counts as the page itself: the browser shows it in a frame of its own.
  if (document.contentType === 'application/pdf') return self.origin
  for (let inside = document; inside; ) {
    const focused = focusedIn(inside)
    if (!/^(?:i?frame|object|embed)$/.test(focused?.localName)) return self.origin
    inside = focused.contentDocument
  }
  return null
}
