export const ACCENT = '#c8f135'
/** A dark edge, since lime alone is hard to see on a white design. */
export const ACCENT_EDGE = '#4f6b00'

const RULES = `
aside[data-notes] { display: none !important }
@media not (prefers-reduced-motion: reduce) { [data-step] { transition: opacity .35s ease } }
[data-pmx-hidden] { opacity: 0 !important }
[data-pmx-hidden], [data-pmx-hidden] * { pointer-events: none !important }
[data-pmx-editing] { outline: 2px solid ${ACCENT} !important }
:where([data-pmx-pick], [data-pmx-edit]) * { user-select: none !important; -webkit-user-select: none !important; -webkit-user-drag: none !important }
[data-pmx-edit] [data-pmx-editing] { user-select: text !important; -webkit-user-select: text !important }
[data-pmx-gestures], [data-pmx-gestures] * { touch-action: none !important }
iframe[src^="https:" i] { visibility: hidden !important }
[data-pmx-editing] { outline-offset: 2px; cursor: text }`

/** Uses an adopted stylesheet: it overrides the design's own, and adds no element to the page. */
export const addRules = (rules = RULES, to: DocumentOrShadowRoot = document) => {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(rules)
  to.adoptedStyleSheets = [...to.adoptedStyleSheets, sheet]
}
