import type { isSecretField } from './secret-field'

/** The part of the DOM's `Element` that is used here. */
interface Markup {
  localName: string
  outerHTML: string
  textContent: string | null
  getAttribute(name: string): string | null
  removeAttribute(name: string): void
  querySelectorAll(selector: '*'): Iterable<Markup>
}

interface Copyable {
  ownerDocument: {
    implementation: { createHTMLDocument(): { importNode(node: never, deep: true): unknown } }
  }
}

/**
 * An element's markup without the values of secret fields, which page frameworks also store in an attribute. Pages get
 * this function as source text, so it uses nothing but its arguments.
 */
export const markupWithoutSecrets = (element: Copyable, isSecret: typeof isSecretField): string => {
  // In a separate document, the copy loads no pictures and runs no custom element.
  const inert = element.ownerDocument.implementation.createHTMLDocument()
  const copy = inert.importNode(element as never, true) as Markup
  for (const field of [copy, ...copy.querySelectorAll('*')]) {
    if (!['input', 'textarea'].includes(field.localName) || !isSecret(field)) continue
    field.removeAttribute('value')
    field.textContent = ''
  }
  return copy.outerHTML
}
