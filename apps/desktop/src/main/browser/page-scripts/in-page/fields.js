// @ts-nocheck -- runs in a page, and the process is compiled without the types of one
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is rendered counts

/** Uses the setter of the element's kind: page frameworks put their own on the element, and then miss the change. */
export function setValue(element, value) {
  const setter = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(element), 'value')?.set
  if (setter) setter.call(element, value)
  else element.value = value
}

export function fireChange(element) {
  for (const type of ['input', 'change']) element.dispatchEvent(new Event(type, { bubbles: true }))
}

/** Through the prototype, since a field named like a member of its form hides that member. */
export function submitForm(form) {
  const { requestSubmit, submit } = HTMLFormElement.prototype
  Reflect.apply(requestSubmit ?? submit, form, [])
}

export function typeInto(element, text, submit, { isSecretField, setValue, fireChange, submitForm }) {
  if (isSecretField(element)) return 'secret'
  element.focus()
  if (element.isContentEditable) {
    element.innerText = text
  } else if (element.localName === 'select') {
    const options = [...element.options]
    const option = options.find(({ value }) => value === text) ?? options.find(({ label }) => label === text)
    if (!option && text) return 'not-taken'
    element.selectedIndex = option?.index ?? -1
  } else {
    const before = element.value
    // A button's value is no text that anybody typed, and most other elements have none.
    const noText = ['button', 'submit', 'reset', 'image', 'checkbox', 'radio', 'file']
    if (typeof before !== 'string' || noText.includes(element.type)) return 'not-taken'
    setValue(element, text)
    // Date and number fields drop what they cannot read.
    if (text && element.value === '') {
      setValue(element, before)
      return 'not-taken'
    }
  }
  fireChange(element)
  if (submit && element.form) submitForm(element.form)
  else if (submit) element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  return 'typed'
}

export function readValue(element, isSecretField) {
  if (!element) return { ok: false }
  if (isSecretField(element)) return { ok: true, secret: true }
  const value = typeof element.value === 'string' ? element.value : element.innerText || element.textContent
  return { ok: true, value: value.trim() }
}
