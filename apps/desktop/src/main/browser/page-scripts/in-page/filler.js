// @ts-nocheck -- runs in a page, and the process is compiled without the types of one

/** Puts a value of the vault into a field that may have it. With a value of null it only tests the field. */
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

  // Through the prototype, since a field named like a member of its form hides that member.
  const attribute = (owner, name) => Element.prototype.getAttribute.call(owner, name) ?? ''
  const isAllowed = (address) =>
    origins.includes(address ? URL.parse(address, document.baseURI)?.origin : self.origin)

  const formRefusal = (form) => {
    const buttons = [...element.getRootNode().querySelectorAll('[formaction]')].filter(
      (button) => button.form === form,
    )
    const targets = [attribute(form, 'action'), ...buttons.map((button) => attribute(button, 'formaction'))]
    if (!targets.every(isAllowed)) return 'form-target'
    // Any other word, like none, means GET.
    const sendsWithGet = !['post', 'dialog'].includes(attribute(form, 'method').toLowerCase())
    return sendsWithGet && (submit || field === 'totp') ? 'form-get' : null
  }

  if (!element) return 'no-element'
  if (window.top !== window || element.ownerDocument !== document) return 'frame'
  if (location.protocol !== 'https:') return 'not-https'
  // Not that of the address: a site may have put this page into a sandbox, since strangers have made it.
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
  const list = { password: '__pmxFilled', totp: '__pmxFilledCodes' }[field]
  // An element with such an id would stand in for a global that is not set yet.
  const own = (name, first) => {
    if (!Object.hasOwn(globalThis, name)) globalThis[name] = first
    return globalThis[name]
  }
  if (list) own(list, []).push(element)
  own('__pmxFilledValues', new WeakMap()).set(element, value)
  if (submit && form) submitForm(form)
  return 'filled'
}
