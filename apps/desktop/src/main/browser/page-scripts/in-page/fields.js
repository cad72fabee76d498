// @ts-nocheck -- runs in a page, and the process is compiled without the types of one
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is rendered counts

/** Uses the setter of the element's kind: page frameworks put their own on the element, and then miss the change. */
export function setValue(element, value) {
  const setter = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(element), 'value')?.set
  if (setter) setter.call(element, value)
  else element.value = value
}

export function fire(element, type) {
  element.dispatchEvent(new Event(type, { bubbles: true }))
}

/** With a whole press, since many menus and lists open on its beginning. */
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
  await new Promise((resolve) => setTimeout(resolve, 50)) // what it opens may wait for its end
  send('up', 0)
  if (element.click) element.click()
  else element.dispatchEvent(new MouseEvent('click', common)) // part of a drawing
}

/** Most editors keep their text elsewhere and lose, or break on, what is written into their element. They take a paste. */
export async function writeInto(editor, text) {
  // Editors follow the selection late.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 150))
  await settle()
  getSelection().selectAllChildren(editor)
  await settle()
  const before = editor.innerText
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  const change = { clipboardData, bubbles: true, cancelable: true, composed: true }
  editor.dispatchEvent(new ClipboardEvent(text ? 'paste' : 'cut', change))
  await settle()
  if (editor.innerText === before && before.trim() !== text.trim()) editor.innerText = text
}

/** Through the prototype, since a field named like a member of its form hides that member. */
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
    // A button's value is no text that anybody typed, and most other elements have none.
    const noText = ['button', 'submit', 'reset', 'image', 'checkbox', 'radio', 'file']
    if (typeof before !== 'string' || noText.includes(element.type)) return 'not-taken'
    setValue(element, text)
    // Date and number fields drop what they cannot read.
    if (text && element.value === '') {
      setValue(element, before)
      return 'not-taken'
    }
    fire(element, 'input')
    // Some pages put back what they do not allow.
    if (element.value === before && before !== text) return 'not-taken'
  }
  fire(element, 'change')
  if (submit && element.form) submitForm(element.form)
  else if (submit) {
    // Many pages know the key by its old number only.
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
