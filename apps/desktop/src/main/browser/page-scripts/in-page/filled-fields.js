// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is rendered counts

/**
 * Reads one of the lists in which the filler script records its fields. They exist only in the vault's script world.
 */
export function filledList(name) {
  return Object.hasOwn(globalThis, name) ? globalThis[name] : []
}

/** Whether the field's value also appears in the page's text or in another field. */
export function isCopied(field, findAll, readText, member) {
  const { value } = field
  return (
    readText(findAll, member).includes(value) ||
    findAll('input, textarea').some(
      // The second field of a new password has the same value, but is masked too.
      (other) => other !== field && other.type !== 'password' && other.value.includes(value),
    )
  )
}

/**
 * Whether a filled password is readable in the page: its field is no longer masked, or its value also appears
 * elsewhere. Values under 4 characters are too short to search for.
 */
export function passwordShown(isCopied, findAll) {
  return findAll('[data-pmx-secret="password"]').some(
    (field) => field.type !== 'password' || (field.value.length >= 4 && isCopied(field)),
  )
}

/**
 * Whether the page may show a filled value: in a text field, or as a copy elsewhere. A field that the page has removed,
 * as many do after the sign-in, shows nothing itself. A masked value that is too short to search for counts as shown.
 * `fields` is the filler's own list, which the page cannot change.
 */
export function filledShown(fields, isCopied) {
  return fields.some((field) => {
    const { length } = field.value
    if (field.isConnected && (field.type !== 'password' || (length > 0 && length < 4))) return true
    return length >= 4 && isCopied(field)
  })
}

/** Whether a filled one-time code is still in one of its fields. */
export function oneTimeCodeShown(fields) {
  return fields.some((field) => field.isConnected && field.value !== '')
}

export function isSecretFocused(fields) {
  let focused = document.activeElement
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement
  if (!focused) return false
  return fields.includes(focused) || ['password', 'totp'].includes(focused.getAttribute('data-pmx-secret'))
}
