// @ts-nocheck -- runs in a page, and the process is compiled without the types of one
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is rendered counts

/** What a selector finds in the page, also in open shadow trees, in the order of the page. */
export function findAll(selector, root = document, found = []) {
  const wanted = new Set(root.querySelectorAll(selector))
  for (const element of root.querySelectorAll('*')) {
    if (wanted.has(element)) found.push(element)
    // Through the prototype, since a field named like a member of its form hides that member.
    const shadow = Reflect.get(Element.prototype, 'shadowRoot', element)
    if (shadow) findAll(selector, shadow, found)
  }
  return found
}

/** The rendered text. That of a shadow tree is missing in the text around it. */
export function readText(findAll) {
  const range = new Range()
  const textOf = (node) => {
    if (node instanceof Element)
      return Reflect.apply(Element.prototype.checkVisibility, node, []) ? node.innerText : ''
    range.selectNode(node)
    return range.getClientRects().length > 0 ? node.data : ''
  }
  const inShadow = findAll('*').flatMap((element) => {
    const shadow = Reflect.get(Element.prototype, 'shadowRoot', element)
    return shadow ? [...shadow.childNodes].map(textOf).filter(Boolean) : []
  })
  return [document.body?.innerText ?? '', ...inShadow].join('\n')
}
