const REST_MS = 10_000

type Page = Pick<Document, 'addEventListener' | 'activeElement'>

/**
 * The caret stops blinking while the person does nothing: each blink draws the window anew, which is most of what an
 * unused one costs.
 */
export const restCaret = (page: Page = document): void => {
  let timer: ReturnType<typeof setTimeout> | undefined
  let resting: HTMLElement | undefined

  const rest = () => {
    resting = page.activeElement as HTMLElement
    resting?.style.setProperty('caret-animation', 'manual')
  }
  const wake = () => {
    resting?.style.removeProperty('caret-animation')
    resting = undefined
    clearTimeout(timer)
    timer = setTimeout(rest, REST_MS)
  }
  for (const type of ['keydown', 'compositionupdate', 'pointerdown', 'focusin'])
    page.addEventListener(type, wake, true)
}
