import type { isSecretField } from './secret-field'

/** As much of a page's element as is needed here. */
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
 * An element's markup without the values of its secret fields, which page frameworks keep in an attribute. It is also
 * sent into pages as text, so it uses nothing but its arguments.
 */
export const markupWithoutSecrets = (element: Copyable, isSecret: typeof isSecretField): string => {
  // In a document of its own, the copy loads no pictures and runs no component.
  const inert = element.ownerDocument.implementation.createHTMLDocument()
  const copy = inert.importNode(element as never, true) as Markup
  for (const field of [copy, ...copy.querySelectorAll('*')]) {
    if (!['input', 'textarea'].includes(field.localName) || !isSecret(field)) continue
    field.removeAttribute('value')
    field.textContent = ''
  }
  return copy.outerHTML
}
