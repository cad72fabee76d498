// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/**
 * Reports animation frames as events. Runs in the script context of the slide, since its frames cannot be observed from
 * outside.
 */
export function reportFrames(frameEvent) {
  const request = requestAnimationFrame
  window.requestAnimationFrame = (callback) => {
    dispatchEvent(new Event(frameEvent))
    return request(callback)
  }
}

/**
 * Sends the slide to the sandbox page as its host does, with a script for the slide's own context. Polls until the
 * slide has loaded, since the page removes every listener when it loads the slide.
 */
export async function render(message, script) {
  const empty = document.documentElement
  document.head.append(Object.assign(document.createElement('script'), { textContent: script }))
  postMessage(message, '*')
  while (document.documentElement === empty || document.readyState !== 'complete') {
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
  await document.fonts.ready
}

/** Waits until no script has changed or drawn anything for a while, or at most `restlessMs`. */
export function waitUntilSettled(frameEvent, settleMs, restlessMs) {
  return new Promise((resolve) => {
    let timer
    let frame
    // On a busy PC the slide's own animation frame may still be pending. It runs before ours, and a change in it
    // restarts the wait.
    const awaitFrame = () => {
      frame = requestAnimationFrame(resolve)
    }
    const restartWait = () => {
      clearTimeout(timer)
      cancelAnimationFrame(frame)
      timer = setTimeout(awaitFrame, settleMs)
    }
    restartWait()
    const changes = { subtree: true, childList: true, characterData: true, attributes: true }
    new MutationObserver(restartWait).observe(document, changes)
    addEventListener(frameEvent, restartWait)
    setTimeout(resolve, restlessMs)
  })
}

/**
 * Shows elements in their final state, even if they are not visible yet or still moving. Then removes their animation,
 * since a busy browser may go on drawing one that has ended.
 */
export function endAnimations() {
  for (const animation of document.getAnimations()) {
    const { playState, effect } = animation
    if (playState !== 'running' || !Number.isFinite(effect?.getComputedTiming().endTime)) continue
    animation.finish()
    try {
      animation.commitStyles()
      animation.cancel()
    } catch {
      // A pseudo-element has no styles of its own to keep, so it stays with its ended animation.
    }
  }
}

export function readNotes(selector, max) {
  return [...document.querySelectorAll(selector)]
    .filter((aside) => !aside.parentElement.closest(selector))
    .map((aside) => aside.textContent)
    .join('\n')
    .trim()
    .slice(0, max)
}

export function waitForRepaint() {
  return new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
}
