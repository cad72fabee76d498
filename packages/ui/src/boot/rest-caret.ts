const REST_MS = 10_000

type Page = Pick<Document, 'addEventListener' | 'activeElement'>

/**
 * Stops the caret from blinking while the person does nothing. Each blink redraws the window, which is most of what an
 * idle window costs.
 */
export const restCaret = (page: Page = document): void => {
  let timer: ReturnType<typeof setTimeout> | undefined
  let resting: HTMLElement | undefined

  const stopBlinking = () => {
    resting = page.activeElement as HTMLElement
    resting?.style.setProperty('caret-animation', 'manual')
  }
  const resumeBlinking = () => {
    resting?.style.removeProperty('caret-animation')
    resting = undefined
    clearTimeout(timer)
    timer = setTimeout(stopBlinking, REST_MS)
  }
  for (const type of ['keydown', 'compositionupdate', 'pointerdown', 'focusin'])
    page.addEventListener(type, resumeBlinking, true)
}
