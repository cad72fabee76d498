// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/**
 * Runs in every document of a website. Without it a mail link would start another program, and browser shortcuts that
 * the site ignores would reload or close our own window.
 */
export function guardDocument({
  embedded,
  framePolicy,
  leaveQuestion,
  isBrowserKey,
  isReloadKey,
  tellTitle,
  tellClick,
  tellStep,
  askBeforeLeaving,
  reportSteps,
}) {
  const onTop = top === window
  const allowed = onTop ? /^(?:https?|javascript):/i : /^(?:https?|javascript|about|blob|data):/i
  const mayOpen = (url, download) => allowed.test(url) || (download && /^(?:blob|data):/i.test(url))
  const linkOf = (event) => event.composedPath().find((node) => node.matches?.('a[href], area[href]'))

  // Scripts get no event for a frame's first address, so a content policy limits it. The policy stays in force after
  // its element is removed.
  const policy = document.createElementNS('http://www.w3.org/1999/xhtml', 'meta')
  policy.httpEquiv = 'Content-Security-Policy'
  policy.content = framePolicy
  const head = document.createElementNS(policy.namespaceURI, 'head')
  head.append(policy)
  ;(document.documentElement ?? document).prepend(head)
  head.remove()

  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination
    if (!sameDocument && !mayOpen(url, event.downloadRequest !== null)) event.preventDefault()
  })
  // `document.open` removes all listeners, so they are added again when the document changes.
  const listeners = []
  const on = (...listener) => listeners.push(listener)
  const onCapture = (type, run) => on(type, run, true)
  const addListeners = () => {
    for (const listener of listeners) addEventListener(...listener)
  }
  new MutationObserver(addListeners).observe(document, { childList: true })
  for (const type of ['click', 'auxclick']) {
    onCapture(type, (event) => {
      const link = linkOf(event)
      if (typeof link?.href === 'string' && !mayOpen(link.href, link.hasAttribute('download')))
        event.preventDefault()
    })
    // Call `open` for links that lead to a new tab. The browser does not report a tab that it opens itself, for example
    // after Ctrl+click. For a "_blank" link it would request the page twice: for the window that we refuse, and for our
    // tab.
    on(type, (event) => {
      const link = linkOf(event)
      const elsewhere =
        event.button === 1 || (event.button === 0 && (event.ctrlKey || event.metaKey || event.shiftKey))
      const target = link?.target || document.querySelector('base[target]')?.target
      const inNewTab = type === 'click' && /^_blank$/i.test(target) && !link?.hasAttribute('download')
      if (!(elsewhere || inNewTab) || event.defaultPrevented || !/^https?:/i.test(link?.href)) return
      if (link.isContentEditable) return // the click only moves the caret
      event.preventDefault()
      open(link.href, '_blank')
    })
  }
  const isPrintKey = ({ keyCode }) => String.fromCharCode(keyCode) === 'P'
  // Registered without capture, so that the page can handle the key first. The browser itself would print our own page.
  on('keydown', (event) => {
    if (event.defaultPrevented || !isPrintKey(event) || !isBrowserKey(event)) return
    event.preventDefault()
    if (event.isTrusted) setTimeout(() => print())
  })
  onCapture('keydown', (event) => {
    if (event.isTrusted) globalThis.pelmoriaTypedAt = performance.now()
    if (isBrowserKey(event) && !isPrintKey(event)) event.preventDefault()
    if (!isReloadKey(event)) return
    event.preventDefault()
    if (event.isTrusted) location.reload()
  })
  onCapture('formdata', ({ target: form }) => {
    if (!/^post$/i.test(form.getAttribute('method'))) return
    globalThis.pelmoriaPostedTo = new URL(form.getAttribute('action') || document.URL, document.baseURI).href
  })
  onCapture('pointerup', (event) => event.isTrusted && !document.hasFocus() && tellClick())
  if (embedded) reportSteps(on, tellStep)
  addListeners()

  if (onTop) {
    if (embedded) askBeforeLeaving(leaveQuestion)
    let reportedTitle
    const titleChanged = () => {
      if (reportedTitle === document.title) return
      reportedTitle = document.title
      tellTitle(reportedTitle.slice(0, 4096))
    }
    const changes = new MutationObserver(titleChanged)
    const all = { subtree: true, childList: true, characterData: true }
    changes.observe(document, all)
    addEventListener('DOMContentLoaded', () => {
      titleChanged()
      changes.disconnect()
      changes.observe(document.head ?? document, all)
    })
    addEventListener('pageshow', () => {
      reportedTitle = undefined
      titleChanged()
    })
    if (document.title) titleChanged() // a pop-up that its opener has already filled
  }
}

/** The browser leaves an embedded page without asking, and loses what the person typed there. This asks first. */
export function askBeforeLeaving(question) {
  const mayLeave = () => {
    if (!navigator.userActivation.hasBeenActive) return true
    const event = document.createEvent('BeforeUnloadEvent')
    event.initEvent('beforeunload', false, true)
    dispatchEvent(event)
    return !(event.defaultPrevented || event.returnValue) || confirm(question)
  }
  globalThis.pelmoriaMayLeave = (steps) => {
    const next = steps && navigation.entries()[navigation.currentEntry?.index + steps]
    return next?.sameDocument || mayLeave()
  }
  navigation.addEventListener('navigate', (event) => {
    const leaves = !event.destination.sameDocument && event.downloadRequest === null
    if (leaves && event.cancelable && !event.defaultPrevented && !mayLeave()) event.preventDefault()
  })
}

/** Reports "back" and "forward" by mouse buttons and keys. The browser would apply them to our own page. */
export function reportSteps(on, tellStep) {
  on('mouseup', ({ button }) => button > 2 && tellStep(button === 3 ? 'back' : 'forward'))
  on('keydown', (event) => {
    const step = { ArrowLeft: 'back', ArrowRight: 'forward' }[event.key]
    const altHeld = event.altKey && !event.ctrlKey && !event.shiftKey && !navigator.platform.startsWith('Mac')
    if (step && altHeld && !event.defaultPrevented) tellStep(step)
  })
}
