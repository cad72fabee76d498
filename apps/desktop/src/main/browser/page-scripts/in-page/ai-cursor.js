// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/**
 * Builds the overlay with DOM calls and an adopted style sheet, since many sites forbid inserted markup and inline
 * styles.
 */
export function makeOverlay({ accent, ink }) {
  const host = document.createElement('pmx-ai-cursor')
  host.setAttribute('aria-hidden', 'true')
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`
    :host {
      all: initial !important; position: fixed !important; inset: 0 !important; overflow: hidden !important;
      pointer-events: none !important; z-index: 2147483647 !important;
    }
    @media print { :host { display: none !important } }
    div, svg { position: absolute; left: 0; top: 0; opacity: 0; overflow: visible }
    div {
      box-sizing: border-box; border: 2px solid ${accent}; border-radius: 4px;
      box-shadow: 0 0 0 1px ${ink}; background: color-mix(in srgb, ${accent} 16%, transparent);
    }
    span {
      position: absolute; left: -2px; bottom: calc(100% + 5px); padding: 1px 8px; border-radius: 999px;
      background: ${accent}; color: ${ink}; font: 600 12px/18px system-ui, sans-serif; white-space: nowrap;
    }
    span.below { bottom: auto; top: calc(100% + 5px) }
    path { stroke-linecap: round; stroke-linejoin: round }`)
  const root = host.attachShadow({ mode: 'closed' })
  root.adoptedStyleSheets = [sheet]

  const shape = (name, attributes, ...children) => {
    const element = document.createElementNS('http://www.w3.org/2000/svg', name)
    for (const entry of Object.entries(attributes)) element.setAttribute(...entry)
    element.append(...children)
    return element
  }
  const path = (d, fill, stroke, width) => shape('path', { d, fill, stroke, 'stroke-width': width })
  const ARROW = 'M2 2v20l5-4.5 3.5 8.5 3.5-1.5-3.5-8H18z'
  const BEAM = 'M3 2h8M7 2v20M3 22h8'
  const arrow = shape('svg', { width: 20, height: 28 }, path(ARROW, accent, ink, 1.5))
  const beam = shape(
    'svg',
    { width: 14, height: 24 },
    path(BEAM, 'none', ink, 4),
    path(BEAM, 'none', accent, 2),
  )
  const box = document.createElement('div')
  box.append(document.createElement('span'))
  root.append(box, arrow, beam)
  document.documentElement.append(host)
  return { host, box, arrow, beam }
}

/** Moves a pointer to the element and frames it, to show the person what the AI is about to use. */
export async function showCursor(element, typing, look, makeOverlay) {
  try {
    if (!element || document.hidden) return 'skip'
    element.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })
    const { left, top, width, height } = element.getBoundingClientRect()
    if (width < 1 || height < 1) return 'skip'

    if (!Object.hasOwn(window, '__pmxAiCursor')) {
      const value = { x: innerWidth / 2, y: innerHeight / 2, timers: [] }
      Object.defineProperty(window, '__pmxAiCursor', { value, configurable: true })
    }
    const state = window.__pmxAiCursor
    for (const timer of state.timers.splice(0)) clearTimeout(timer)
    if (!state.host?.isConnected) Object.assign(state, makeOverlay(look))
    const { box, arrow, beam } = state

    const fade = (part, to, duration = 0, delay = 0) => {
      for (const running of part.getAnimations()) running.cancel()
      part.style.opacity = to
      const timing = { duration, delay, easing: 'cubic-bezier(0.2, 0, 0, 1)', fill: 'backwards' }
      if (duration > 0) part.animate({ opacity: [1 - to, to] }, timing)
    }
    const translateTo = (x, y) => `translate(${x}px, ${y}px)`
    const runAfter = (ms, run) => state.timers.push(setTimeout(run, ms))

    const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)').matches
    const glideMs = reducedMotion ? 0 : 300
    const x = left + (typing ? Math.min(14, width / 2) : width / 2)
    const y = top + height / 2

    Object.assign(box.style, {
      transform: translateTo(left - 3, top - 3),
      width: `${width + 6}px`,
      height: `${height + 6}px`,
    })
    box.firstChild.textContent = look.label
    box.firstChild.classList.toggle('below', top < 28)
    fade(box, 1, reducedMotion ? 0 : 150, glideMs)
    runAfter(glideMs + 1100, () => fade(box, 0, reducedMotion ? 0 : 200))

    fade(beam, 0)
    fade(arrow, reducedMotion ? 0 : 1)
    beam.style.transform = translateTo(x - 7, y - 12)
    arrow.style.transform = translateTo(x - 2, y - 2)
    const from = translateTo(state.x - 2, state.y - 2)
    Object.assign(state, { x, y })
    if (reducedMotion) return 'shown'

    arrow.animate({ transform: [from, arrow.style.transform] }, { duration: glideMs, easing: look.ease })
    if (typing) {
      runAfter(glideMs, () => {
        fade(arrow, 0)
        fade(beam, 1)
      })
    }
    runAfter(glideMs + 2600, () => fade(typing ? beam : arrow, 0, 300))
    await new Promise((resolve) => setTimeout(resolve, glideMs + 120))
    return 'shown'
  } catch {
    return 'error' // the action goes on without the cursor
  }
}

/** Resolves once the page has been drawn without the cursor, after 100 ms at the latest. */
export function hideCursor() {
  const state = window.__pmxAiCursor
  if (!state?.host?.isConnected) return false
  for (const timer of state.timers.splice(0)) clearTimeout(timer)
  state.host.remove()
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve, 0, true))
    setTimeout(resolve, 100, true)
  })
}
