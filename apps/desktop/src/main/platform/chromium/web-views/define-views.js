// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/**
 * Defines the functions that manage the view elements of our page. Returns false if the browser has no such elements.
 * All views are in one container, since a view that is moved in the document loses its page.
 */
export async function defineViews(name, { quietMs, quietWithinMs, lateFocusMs }) {
  if (!globalThis.HTMLControlledFrameElement) return false
  if (globalThis[name]) return true
  // Add the container after the page's own elements, which would otherwise cover the views.
  if (document.readyState === 'loading')
    await new Promise((ready) => addEventListener('DOMContentLoaded', ready))
  const container = document.body.appendChild(document.createElement('div'))
  container.dataset.webViews = ''
  const views = new Map()
  const requests = new Map()
  let lastRequest = 0
  let lastSize = { width: 1280, height: 800 }
  const queuedEvents = []
  let wake = () => {}
  const addEvent = (event) => {
    queuedEvents.push(event)
    wake()
  }

  // The person may have been typing just before this script ran.
  let typedAt = document.activeElement?.matches(':read-write') ? performance.now() : -Infinity
  /** Set while a view has the focus for a simulated key press. `strayed`: the key reached our page instead. */
  let focusLoan
  // Catches the focus when the Tab key leaves a view. Without it one of our fields would get the focus, and select its
  // text.
  const fence = Object.assign(document.createElement('span'), { tabIndex: 0 })
  fence.style.position = 'fixed'
  for (const type of ['keydown', 'keypress', 'keyup', 'beforeinput', 'compositionupdate']) {
    addEventListener(
      type,
      (event) => {
        if (!focusLoan) {
          typedAt = performance.now()
          return
        }
        event.preventDefault()
        event.stopImmediatePropagation()
        // Only a "keydown" shows that the view has missed a key: after Tab has left the view, the "keyup" of that press
        // arrives here.
        if (type === 'keydown') focusLoan.strayed = true
      },
      true,
    )
  }

  // A view gets the focus with a delay, and may take it from a field that was focused meanwhile. Remember that field.
  let lastLeft = { at: -Infinity }
  addEventListener(
    'focusout',
    ({ target, relatedTarget }) => {
      if (!relatedTarget && target.matches(':read-write')) lastLeft = { field: target, at: performance.now() }
    },
    true,
  )

  const elements = {
    create: (id, partition, popup) =>
      new Promise((created) => {
        const view = document.createElement('controlledframe')
        view.setAttribute('partition', partition)
        if (!popup) view.setAttribute('src', `about:blank#${id}`)
        view.addEventListener('loadstop', () => created(), { once: true })
        view.addEventListener('close', () => addEvent({ id, type: 'close' }))
        view.addEventListener('newwindow', (event) => {
          event.preventDefault()
          const { window, targetUrl, windowOpenDisposition } = event.newWindow ?? event
          requests.set(++lastRequest, { attach: (view) => window.attach(view), deny: () => window.discard() })
          const popup = windowOpenDisposition === 'new_popup' || targetUrl === 'about:blank'
          addEvent({ id, type: 'newwindow', url: targetUrl, window: lastRequest, popup })
        })
        // Without `preventDefault` and a reference to the event, the browser answers the dialog with "no". The
        // application answers it later.
        view.addEventListener('dialog', (event) => {
          event.preventDefault()
          view.question = event
        })
        view.addEventListener('permissionrequest', (event) => {
          event.preventDefault()
          const { permission, request } = event.permissionRequest ?? event
          requests.set(++lastRequest, request)
          addEvent({ id, type: 'permission', request: lastRequest, kind: permission, url: request.url ?? '' })
        })
        views.set(id, view)
        elements.show(id, { rect: null, drawn: true })
        container.append(view)
        if (!popup) return
        view.popup = requests.get(popup)
        requests.delete(popup)
        created()
      }),
    show(id, { rect, drawn }) {
      const view = views.get(id)
      if (rect) lastSize = rect
      view.size = rect ?? view.size ?? lastSize
      const { width, height } = view.size
      view.tabIndex = rect ? 0 : -1
      view.ariaHidden = rect ? null : 'true'
      if (!rect && !focusLoan && document.activeElement === view) {
        const tookFromField = performance.now() - lastLeft.at < lateFocusMs && lastLeft.field.isConnected
        tookFromField ? lastLeft.field.focus({ preventScroll: true }) : view.blur()
      }
      Object.assign(view.style, {
        position: 'fixed',
        left: `${rect?.x ?? 0}px`,
        top: `${rect?.y ?? 0}px`,
        width: `${width}px`,
        height: `${height}px`,
        // Screenshots do not include what is outside the window.
        maxWidth: '100vw',
        maxHeight: '100vh',
        // Sites without a background of their own expect white.
        background: 'white',
        // At an opacity of 0 the browser would draw the view only once a second.
        opacity: rect ? '' : '0.001',
        zIndex: rect ? '' : '-1',
        pointerEvents: rect ? '' : 'none',
        visibility: rect || drawn ? '' : 'hidden',
      })
      view.popup?.attach(view)
      view.popup = undefined
    },
    focus: (id) => void (focusLoan || views.get(id).focus({ preventScroll: true })),
    focusIfFree: (id) => void (document.activeElement === document.body && elements.focus(id)),
    reload: (id) => void views.get(id).reload(),
    remove(id) {
      views.get(id)?.remove()
      views.delete(id)
    },
    async events() {
      if (queuedEvents.length === 0) await new Promise((resolve) => (wake = resolve))
      return queuedEvents.splice(0)
    },
    decide(number, allow) {
      const request = requests.get(number)
      requests.delete(number)
      allow ? request.allow() : request.deny()
    },
    focused: () => [...views].find(([, view]) => view === document.activeElement)?.[0],
    /**
     * Gives the view the focus until `takeFocusBack`, once the person has paused typing. False if that takes too long
     * or the view does not get the focus.
     */
    async lendFocus(id) {
      const limit = performance.now() + quietWithinMs
      while (performance.now() - typedAt < quietMs) {
        if (performance.now() > limit) return false
        await new Promise((resolve) => setTimeout(resolve, 100))
      }
      const view = views.get(id)
      focusLoan = { from: document.activeElement, strayed: false }
      view.after(fence)
      view.focus({ preventScroll: true })
      return document.activeElement === view
    },
    /** Returns false if a key press has reached our page instead of the view. */
    takeFocusBack() {
      if (!focusLoan) return true
      const { from, strayed } = focusLoan
      focusLoan = undefined
      if (from === document.body) document.activeElement.blur()
      else if (from !== document.activeElement) from?.focus({ preventScroll: true })
      fence.remove()
      return !strayed
    },
  }
  globalThis[name] = elements
  return true
}
