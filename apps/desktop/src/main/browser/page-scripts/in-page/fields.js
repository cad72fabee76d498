// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is rendered counts

/**
 * Calls the value setter of the prototype. Page frameworks replace the element's own setter, and miss a change made
 * through it.
 */
export function setValue(element, value) {
  const setter = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(element), 'value')?.set
  if (setter) setter.call(element, value)
  else element.value = value
}

export function fire(element, type) {
  element.dispatchEvent(new Event(type, { bubbles: true }))
}

/** Sends all events of a click, since many menus and lists open on "pointerdown". */
export async function press(element) {
  element.scrollIntoView({ block: 'center', inline: 'center' })
  const { left, top, width, height } = element.getBoundingClientRect()
  const place = { clientX: left + width / 2, clientY: top + height / 2 }
  const common = { ...place, view: window, detail: 1, bubbles: true, cancelable: true, composed: true }
  const send = (name, buttons) => {
    const pointer = { ...common, buttons, pointerId: 1, pointerType: 'mouse', isPrimary: true }
    element.dispatchEvent(new PointerEvent(`pointer${name}`, pointer))
    return element.dispatchEvent(new MouseEvent(`mouse${name}`, { ...common, buttons }))
  }
  if (send('down', 1)) element.focus?.({ preventScroll: true })
  // a menu that opens on "pointerdown" may then listen for "pointerup"
  await new Promise((resolve) => setTimeout(resolve, 50))
  send('up', 0)
  if (element.click) element.click()
  else element.dispatchEvent(new MouseEvent('click', common)) // SVG elements have no `click`
}

/** Most editors keep their text outside the element, and lose text that is written into it. A paste event works. */
export async function writeInto(editor, text) {
  // Editors read a new selection with a delay.
  const pause = () => new Promise((resolve) => setTimeout(resolve, 150))
  await pause()
  getSelection().selectAllChildren(editor)
  await pause()
  const before = editor.innerText
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  const change = { clipboardData, bubbles: true, cancelable: true, composed: true }
  editor.dispatchEvent(new ClipboardEvent(text ? 'paste' : 'cut', change))
  await pause()
  if (editor.innerText === before && before.trim() !== text.trim()) editor.innerText = text
}

/** Calls the method of the prototype, since a form field named "submit" hides the form's own method. */
export function submitForm(form) {
  const { requestSubmit, submit } = HTMLFormElement.prototype
  Reflect.apply(requestSubmit ?? submit, form, [])
}

export async function typeInto(element, text, submit, helpers) {
  const { isSecretField, setValue, fire, writeInto, submitForm } = helpers
  if (isSecretField(element)) return 'secret'
  element.focus()
  if (element.isContentEditable) {
    await writeInto(element, text)
    fire(element, 'input')
  } else if (element.localName === 'select') {
    const options = [...element.options]
    const option = options.find(({ value }) => value === text) ?? options.find(({ label }) => label === text)
    if (!option && text) return 'not-taken'
    element.selectedIndex = option?.index ?? -1
    fire(element, 'input')
  } else {
    const before = element.value
    // The value of a button is not typed text, and most other elements have no value.
    const noText = ['button', 'submit', 'reset', 'image', 'checkbox', 'radio', 'file']
    if (typeof before !== 'string' || noText.includes(element.type)) return 'not-taken'
    setValue(element, text)
    // Date and number fields discard text that they cannot parse.
    if (text && element.value === '') {
      setValue(element, before)
      return 'not-taken'
    }
    fire(element, 'input')
    // Some pages restore the old value when they do not accept the new one.
    if (element.value === before && before !== text) return 'not-taken'
  }
  fire(element, 'change')
  if (submit && element.form) submitForm(element.form)
  else if (submit) {
    // Many pages recognise the key only by the old `keyCode`.
    const enter = { key: 'Enter', code: 'Enter', keyCode: 13, which: 13, bubbles: true, cancelable: true }
    element.dispatchEvent(new KeyboardEvent('keydown', enter))
  }
  return 'typed'
}

export function readValue(element, isSecretField) {
  if (!element) return { ok: false }
  if (isSecretField(element)) return { ok: true, secret: true }
  const value = typeof element.value === 'string' ? element.value : element.innerText || element.textContent
  return { ok: true, value: value.trim(), origin: self.origin }
}
