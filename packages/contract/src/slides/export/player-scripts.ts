// The script and style of the exported file. They are strings, so that the desktop and the pages write the same bytes.

/**
 * Every frame has the class "slide" and the name of the current transition. The transition "slide" gives "slide slide",
 * which only an attribute selector can tell from "slide".
 */
export const PLAYER_CSS = `
html, body { margin: 0; height: 100%; overflow: hidden; background: #000 }
.slide { position: absolute; left: 50%; top: 50%; border: 0; background: #fff; pointer-events: none; visibility: hidden }
.slide.fade { transition: opacity .3s ease }
[class="slide slide"] { transition: transform .5s ease-out, visibility .5s }
#count { position: fixed; right: 12px; bottom: 8px; font: 12px system-ui, sans-serif; color: rgba(255, 255, 255, .45); pointer-events: none }
@media (prefers-reduced-motion: reduce) { .slide { transition: none !important } }
`

/** Runs at the end of each slide. A slide's own script may have replaced `parent`. */
export const SLIDE_JS = `
(() => {
  const player = window.parent?.postMessage ? window.parent : top
  const style = document.createElement('style')
  style.textContent = 'aside[data-notes] { display: none !important }'
    + '[data-step] { transition: opacity .35s ease }'
    + '@media (prefers-reduced-motion: reduce) { [data-step] { transition: none } }'
    + '[data-pmx-hidden] { opacity: 0 !important }'
  const stepped = () => [...document.querySelectorAll('[data-step]')]
  const stepOf = (element) => Math.min(50, Math.max(0, parseInt(element.getAttribute('data-step'), 10) || 0))
  const show = (step) => {
    for (const element of stepped()) element.toggleAttribute('data-pmx-hidden', stepOf(element) > step)
  }
  show(0)
  document.head.append(style)
  const report = () => player.postMessage({ pmxDeckSteps: Math.max(0, ...stepped().map(stepOf)) }, '*')
  addEventListener('message', ({ source, data }) => {
    if (source !== player) return
    if (typeof data?.pmxDeckStep === 'number') show(data.pmxDeckStep)
    if (data?.pmxDeckAsk) report()
  })
  report()
})()
`

/**
 * Holds the position as a slide index and a build step; "#3" in the address starts at index 2.
 * `go` must call `kindTo` before it changes `index`: the later of the two slides decides the
 * transition, so going back from slide 3 to 2 uses the one of slide 3, as going forward did.
 * `steps` stays 0 for a slide until its frame reports, and reports are clamped to 0–50. Going back
 * enters a slide at its last step, so earlier slides are told 50, which shows everything, and
 * later ones 0. Frames are recognised by `source`, and messages from elsewhere are ignored.
 */
export const PLAYER_JS = `
(() => {
  const frames = [...document.querySelectorAll('iframe.slide')]
  const steps = frames.map(() => 0)
  const last = frames.length - 1
  const asked = parseInt(location.hash.slice(1), 10) - 1
  let index = asked >= 0 && asked <= last ? asked : 0
  let step = 0
  const kindTo = (other) => frames[Math.max(index, other)].dataset.transition || 'fade'
  let kind = kindTo(index)
  const tell = (frame, pmxDeckStep) => frame.contentWindow.postMessage({ pmxDeckStep }, '*')

  const draw = () => {
    frames.forEach((frame, at) => {
      const current = at === index
      const scale = Math.min(innerWidth / frame.dataset.w, innerHeight / frame.dataset.h)
      const aside = !current && kindTo(at) === 'slide'
      const shift = aside ? Math.sign(at - index) * innerWidth : 0
      frame.className = 'slide ' + kind
      frame.style.transform = 'translateX(' + shift + 'px) translate(-50%, -50%) scale(' + scale + ')'
      frame.style.opacity = current || aside ? 1 : 0
      frame.style.visibility = current ? 'visible' : 'hidden'
      frame.setAttribute('aria-hidden', !current)
    })
    tell(frames[index], step)
    document.getElementById('count').textContent = index + 1 + ' / ' + frames.length
    try {
      history.replaceState(null, '', '#' + (index + 1))
    } catch {
      // Some viewers of mail attachments have no history.
    }
  }

  const go = (toIndex, toStep) => {
    kind = kindTo(toIndex)
    index = toIndex
    step = toStep
    draw()
  }
  const next = () => (step < steps[index] ? go(index, step + 1) : index < last && go(index + 1, 0))
  const previous = () => (step > 0 ? go(index, step - 1) : index > 0 && go(index - 1, steps[index - 1]))
  const toggleFullScreen = () =>
    (document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen?.())?.catch(() => {})

  const keys = {
    ArrowRight: next, ' ': next, PageDown: next, Enter: next, ArrowDown: next,
    ArrowLeft: previous, PageUp: previous, Backspace: previous, ArrowUp: previous,
    Home: () => go(0, 0), End: () => go(last, steps[last]),
    f: toggleFullScreen, F: toggleFullScreen, 'ㄹ': toggleFullScreen,
  }
  addEventListener('keydown', (event) => {
    if (event.metaKey || event.ctrlKey || event.altKey || !keys[event.key]) return
    event.preventDefault()
    keys[event.key]()
  })
  addEventListener('click', (event) => (event.clientX < innerWidth / 4 ? previous() : next()))
  addEventListener('resize', draw)
  addEventListener('message', ({ source, data }) => {
    const at = frames.findIndex((frame) => frame.contentWindow === source)
    if (at < 0 || !Number.isFinite(data?.pmxDeckSteps)) return
    steps[at] = Math.min(50, Math.max(0, Math.round(data.pmxDeckSteps)))
    tell(frames[at], at < index ? 50 : at === index ? step : 0)
  })
  draw()
  // In a large file the first slides have reported before this script runs.
  for (const frame of frames) frame.contentWindow.postMessage({ pmxDeckAsk: true }, '*')
})()
`
