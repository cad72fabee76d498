// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/**
 * Fills a value from the vault into a field, if the field is allowed to have it. A value of null only tests the field.
 */
export function fill(element, { value, field, origins, submit }, { setValue, fire, submitForm }) {
  const fitsField = () => {
    if (element.localName !== 'input' || element.disabled || element.readOnly) return false
    const { type } = element
    if (field === 'password') return type === 'password'
    if (field === 'totp') return ['text', 'tel', 'number'].includes(type)
    const hints = (element.getAttribute('autocomplete') ?? '').toLowerCase().split(/\s+/)
    const hinted = hints.includes('username') || hints.includes('email')
    return ['text', 'email'].includes(type) || (hinted && !['hidden', 'password'].includes(type))
  }

  // Through the prototype, since a field named "getAttribute" would hide the form's own method.
  const attribute = (owner, name) => Element.prototype.getAttribute.call(owner, name) ?? ''
  const isAllowed = (address) =>
    origins.includes(address ? URL.parse(address, document.baseURI)?.origin : self.origin)

  const formRefusal = (form) => {
    const buttons = [...element.getRootNode().querySelectorAll('[formaction]')].filter(
      (button) => button.form === form,
    )
    const targets = [attribute(form, 'action'), ...buttons.map((button) => attribute(button, 'formaction'))]
    if (!targets.every(isAllowed)) return 'form-target'
    // A form with any other method, or none, is sent with GET.
    const sendsWithGet = !['post', 'dialog'].includes(attribute(form, 'method').toLowerCase())
    return sendsWithGet && (submit || field === 'totp') ? 'form-get' : null
  }

  if (!element) return 'no-element'
  if (window.top !== window || element.ownerDocument !== document) return 'frame'
  if (location.protocol !== 'https:') return 'not-https'
  // The document's real origin, not the one in its address: a site may sandbox pages that strangers have written.
  if (!origins.includes(self.origin)) return 'origin'
  if (!fitsField()) return 'field'
  const { form } = element
  const refusal = form && formRefusal(form)
  if (refusal) return refusal
  if (value === null) return 'ok'

  element.focus()
  setValue(element, value)
  fire(element, 'input')
  fire(element, 'change')
  element.setAttribute('data-pmx-secret', field)
  // Our other scripts find the fields that hold a secret in these lists.
  const list = { password: '__pmxFilled', totp: '__pmxFilledCodes' }[field]
  // Not `globalThis[name]` alone, which also finds an element with that id.
  const ownGlobal = (name, initial) => {
    if (!Object.hasOwn(globalThis, name)) globalThis[name] = initial
    return globalThis[name]
  }
  if (list) ownGlobal(list, []).push(element)
  ownGlobal('__pmxFilledValues', new WeakMap()).set(element, value)
  if (submit && form) submitForm(form)
  return 'filled'
}
