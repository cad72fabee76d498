// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is rendered counts

export function pageSelector(element) {
  const steps = []
  for (let node = element; node && steps.length < 8; node = node.parentElement) {
    // Not `node.id`: in a form that is the field named "id".
    const id = node.getAttribute('id')
    if (id && document.querySelectorAll(`#${CSS.escape(id)}`).length === 1) {
      steps.unshift(`#${CSS.escape(id)}`)
      break
    }
    const tag = node.tagName.toLowerCase()
    const sameTagSiblings = [...(node.parentNode?.childNodes ?? [])].filter(
      (other) => other.tagName === node.tagName,
    )
    steps.unshift(
      sameTagSiblings.length > 1 ? `${tag}:nth-of-type(${sameTagSiblings.indexOf(node) + 1})` : tag,
    )
    if (node === document.body) break
  }
  return steps.join(' > ')
}

export function describeElement(element, { htmlMax, pageSelector, isSecretField, markupWithoutSecrets }) {
  const own = isSecretField(element) ? [] : [element.innerText, element.value]
  const words = [...own, ...['aria-label', 'alt', 'title'].map((name) => element.getAttribute(name))]
  const text = words.find((word) => typeof word === 'string' && word.trim()) ?? ''
  const html = markupWithoutSecrets(element, isSecretField)
  const { left, top, right, bottom } = element.getBoundingClientRect()
  const [x, y] = [Math.max(0, left), Math.max(0, top)]
  const [width, height] = [Math.min(innerWidth, right) - x, Math.min(innerHeight, bottom) - y]
  return {
    url: location.href,
    title: document.title,
    tag: element.tagName.toLowerCase(),
    selector: pageSelector(element),
    text: text.trim().replace(/\s+/g, ' ').slice(0, 300),
    html: html.length > htmlMax ? `${html.slice(0, htmlMax)}…` : html,
    rect: width > 0 && height > 0 ? { x, y, width, height } : null,
  }
}

/**
 * Creates the frame around the element under the pointer. Styled through the `style` property, since many sites forbid
 * inserted markup and inline styles.
 */
export function makePickBox() {
  const make = (css) => {
    const node = document.createElement('pmx-pick')
    node.style.cssText = `all: initial; pointer-events: none; box-sizing: border-box; ${css}`
    return node
  }
  const box = make(`display: none; position: fixed; z-index: 2147483647;
    border: 2px solid #2563eb; background: rgba(37, 99, 235, 0.12)`)
  const label = make(`position: absolute; left: -2px; padding: 0 6px; border-radius: 4px;
    background: #2563eb; color: #fff; font: 12px/18px system-ui, sans-serif; white-space: nowrap`)
  box.append(label)
  document.documentElement.append(box)
  // The top layer is above a page's modal dialog too.
  box.popover = 'manual'
  box.showPopover()

  const frame = (element) => {
    const { left, top, width, height } = element.getBoundingClientRect()
    for (const [name, pixels] of Object.entries({ left, top, width, height })) box.style[name] = `${pixels}px`
    box.style.display = 'block'
    // The label is above the element, or inside it if less than 22 pixels are free there.
    label.style.top = `${top < 22 ? Math.max(0, -top) : -22}px`
    const id = element.getAttribute('id')
    label.textContent = element.tagName.toLowerCase() + (id ? `#${id}` : '')
  }
  return { frame, remove: () => box.remove() }
}

/** Resolves with the element that the person clicks, or null. The page gets none of the person's clicks meanwhile. */
export function pick(makePickBox) {
  window.__pmxPick?.cancel?.()
  return new Promise((resolve) => {
    const box = makePickBox()
    const listening = new AbortController()
    const finish = (element) => {
      listening.abort()
      box.remove()
      delete window.__pmxPick
      resolve(element)
    }
    window.__pmxPick = { cancel: () => finish(null) }

    // Ignore clicks by a script or by the AI.
    const on = (type, run) =>
      addEventListener(type, (event) => event.isTrusted && run(event), {
        capture: true,
        signal: listening.signal,
      })
    const swallow = (event) => {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    let framed = null
    const elementUnder = ({ clientX, clientY }) => document.elementFromPoint(clientX, clientY) ?? framed

    on('mousemove', (event) => {
      framed = elementUnder(event)
      if (framed) box.frame(framed)
    })
    const presses = [
      'mousedown',
      'mouseup',
      'pointerdown',
      'pointerup',
      'dblclick',
      'contextmenu',
      'auxclick',
    ]
    for (const type of [...presses, 'click']) {
      on(type, (event) => {
        swallow(event)
        const element = elementUnder(event)
        // A disabled control gets no "click" event.
        const disabled = element?.closest(':is(button, input, select, textarea):disabled')
        if (type === 'click' || (type === 'pointerup' && disabled)) finish(element)
      })
    }
    on('keydown', (event) => {
      if (event.key !== 'Escape') return
      swallow(event)
      finish(null)
    })
    // Without this, a page restored from the history would still be picking.
    on('pagehide', () => finish(null))
  })
}
