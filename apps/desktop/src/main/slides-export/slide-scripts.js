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
 * Sends the slide to the sandbox page as its host does, with a script for the slide's own context. The page removes
 * every listener when it loads the slide, so a timer waits for that.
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
    // On a busy PC a frame that the slide has requested may still be due. It runs before ours, and may change the
    // slide.
    const awaitFrame = () => {
      frame = requestAnimationFrame(resolve)
    }
    const wait = () => {
      clearTimeout(timer)
      cancelAnimationFrame(frame)
      timer = setTimeout(awaitFrame, settleMs)
    }
    wait()
    const changes = { subtree: true, childList: true, characterData: true, attributes: true }
    new MutationObserver(wait).observe(document, changes)
    addEventListener(frameEvent, wait)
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

export function readNotes(notes, max) {
  return [...document.querySelectorAll(notes)]
    .filter((aside) => !aside.parentElement.closest(notes))
    .map((aside) => aside.textContent)
    .join('\n')
    .trim()
    .slice(0, max)
}

export function waitForRepaint() {
  return new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
}
