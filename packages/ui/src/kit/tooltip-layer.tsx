import { useEffect, useRef } from 'react'

const HOVER_MS = 400

/** Shows the tooltip of the element under the pointer or with keyboard focus. Mount it once per page. */
export const TooltipLayer = () => {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => (ref.current ? followTooltips(ref.current) : undefined), [])
  return <div ref={ref} role="tooltip" popover="manual" className="tooltip" />
}

const followTooltips = (bubble: HTMLElement) => {
  let owner: HTMLElement | null = null
  let timer: number | undefined
  /**
   * The last press; undefined once the pointer has moved. Elements that the press itself brings under the pointer show
   * no tooltip.
   */
  let pressed: PointerEvent | undefined
  // The owner may change its text, or be removed, without any event.
  const changes = new MutationObserver(() => {
    const text = owner?.isConnected && owner.dataset.tooltip
    if (!text) hide()
    else if (text !== bubble.textContent) bubble.textContent = text
  })

  const hide = () => {
    clearTimeout(timer)
    changes.disconnect()
    bubble.hidePopover()
    bubble.textContent = ''
  }
  const show = () => {
    const text = owner?.dataset.tooltip
    if (!owner?.isConnected || !text || showsInFull(owner, text)) return
    bubble.textContent = text
    bubble.dataset.side = owner.dataset.tooltipSide ?? 'below'
    bubble.toggleAttribute('data-theme', false)
    const theme = owner.closest<HTMLElement>('body [data-theme]')?.dataset.theme
    if (theme) bubble.dataset.theme = theme
    // Beside the whole row, since the tooltip would cover the row's other buttons.
    const row = bubble.dataset.side === 'right' && owner.closest<HTMLElement>('.pill-row')
    bubble.showPopover({ source: row || owner })
    changes.observe(document.body, { subtree: true, childList: true, attributeFilter: ['data-tooltip'] })
  }
  const moveTo = (target: EventTarget | null, delay: number) => {
    const next = target instanceof Element ? target.closest<HTMLElement>('[data-tooltip]') : null
    const isHover = delay > 0
    if (next === owner && isHover) return
    const wasShown = bubble.matches(':popover-open')
    hide()
    owner = next
    // Show the tooltip in a new task after a focus change: while a dialog opens or closes, the browser opens no other
    // popover.
    if (wasShown && isHover) show()
    else if (owner) timer = window.setTimeout(show, delay)
  }

  const listening = new AbortController()
  const on = <Type extends keyof DocumentEventMap>(
    type: Type,
    run: (event: DocumentEventMap[Type]) => void,
  ) => document.addEventListener(type, run, { capture: true, signal: listening.signal })
  on('pointerover', ({ target, pointerType, screenX, screenY }) => {
    if (screenX === pressed?.screenX && screenY === pressed.screenY) return
    pressed = undefined
    if (pointerType !== 'touch') moveTo(target, HOVER_MS)
  })
  on('pointerout', ({ relatedTarget }) => relatedTarget || moveTo(null, 0))
  on('focusin', ({ target }) => (target as Element).matches(':focus-visible') && moveTo(target, 0))
  on('focusout', ({ target }) => owner?.contains(target as Node) && moveTo(null, 0))
  on('pointerdown', (event) => {
    pressed = event
    hide()
  })
  // Hide the tooltip on Escape, and when the person types elsewhere.
  on('keydown', ({ key, target }) => (key === 'Escape' || !owner?.contains(target as Node)) && hide())
  on('compositionstart', ({ target }) => owner?.contains(target as Node) || hide())

  return () => {
    listening.abort()
    hide()
  }
}

const showsInFull = (element: HTMLElement, text: string) =>
  element.textContent.includes(text) &&
  [element, ...element.querySelectorAll('*')].every((part) => part.scrollWidth <= part.clientWidth)
