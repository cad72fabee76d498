// @ts-nocheck -- runs in a page, and the process is compiled without the types of one
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is rendered counts

/** One of the filler's lists, which exist only in the vault's world. */
export function filledList(name) {
  return Object.hasOwn(globalThis, name) ? globalThis[name] : []
}

/** Whether the field's value stands in the page's text or in another field. */
export function isCopied(field, findAll, readText, member) {
  const { value } = field
  return (
    readText(findAll, member).includes(value) ||
    findAll('input, textarea').some(
      // The confirmation of a new password holds it too, as masked as the first field.
      (other) => other !== field && other.type !== 'password' && other.value.includes(value),
    )
  )
}

/** Goes by the marks in the document. */
export function passwordShown(isCopied, findAll) {
  return findAll('[data-pmx-secret="password"]').some(
    (field) => field.type !== 'password' || (field.value.length >= 4 && isCopied(field)),
  )
}

/**
 * Goes by the filler's list, which the page cannot change. A value too short to search for counts as shown. Many pages
 * take their sign-in away once it is sent, and what was in it can then only show elsewhere.
 */
export function filledShown(fields, isCopied) {
  return fields.some((field) => {
    const { length } = field.value
    if (field.isConnected && (field.type !== 'password' || (length > 0 && length < 4))) return true
    return length >= 4 && isCopied(field)
  })
}

export function codeShown(fields) {
  return fields.some((field) => field.isConnected && field.value !== '')
}

export function focusOnSecret(fields) {
  let focused = document.activeElement
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement
  if (!focused) return false
  return fields.includes(focused) || ['password', 'totp'].includes(focused.getAttribute('data-pmx-secret'))
}
