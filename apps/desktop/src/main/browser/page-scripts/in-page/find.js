// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is rendered counts

/** Reads a property through the element's prototype: a form field with the property's name would hide it. */
export function member(element, name) {
  const found = Reflect.get(Object.getPrototypeOf(element), name, element)
  return typeof found === 'function' ? found.bind(element) : found
}

/** All elements that match the selector, also those in open shadow trees, in document order. */
export function findAll(selector, root = document, found = []) {
  const wanted = new Set(root.querySelectorAll(selector))
  for (const element of root.querySelectorAll('*')) {
    if (wanted.has(element)) found.push(element)
    const shadow = Reflect.get(Element.prototype, 'shadowRoot', element)
    if (shadow) findAll(selector, shadow, found)
  }
  return found
}

/** The page's rendered text. Shadow trees are read separately, since the text around them leaves them out. */
export function readText(findAll, member) {
  const range = new Range()
  const textOf = (node) => {
    if (node instanceof Element) return member(node, 'checkVisibility')() ? member(node, 'innerText') : ''
    range.selectNode(node)
    return range.getClientRects().length > 0 ? node.data : ''
  }
  const inShadow = findAll('*').flatMap((element) => {
    const shadow = Reflect.get(Element.prototype, 'shadowRoot', element)
    return shadow ? [...shadow.childNodes].map(textOf).filter(Boolean) : []
  })
  const { body } = document
  return [body ? member(body, 'innerText') : '', ...inShadow].join('\n')
}
