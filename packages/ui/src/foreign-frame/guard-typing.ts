import { foreignFrameHasFocus } from '../kit/foreign-focus'

/** A frame's attempt to take the focus may still be running this long after its activation was used up. */
const GRAB_MS = 1000
/** By then the frame has reported the click, if it was the person who moved the focus there. */
const REPORT_MS = 100

/**
 * Keeps a frame from taking the focus out of a text field. The desktop's browser allows that only for some seconds after
 * an act in the frame, but each key caught so would add more. So those seconds end when a text field gets the focus.
 */
export const guardTyping = (tookFocusUninvited: () => boolean, signal: AbortSignal) => {
  let guarded: { field: HTMLElement; until: number } | undefined

  // Before the focus moves: a frame that hears of its loss first has the time to grab it back.
  const pressed = ({ target }: MouseEvent) => {
    if (isTextField(target) && foreignFrameHasFocus()) consumeActivation()
  }
  const focused = ({ target }: FocusEvent) => {
    guarded = undefined
    if (!isTextField(target)) return
    consumeActivation()
    guarded = { field: target, until: performance.now() + GRAB_MS }
  }
  const blurred = ({ target }: FocusEvent) => {
    if (target !== window || !guarded || performance.now() > guarded.until) return
    setTimeout(() => tookFocusUninvited() && guarded?.field.focus(), REPORT_MS)
  }
  const keyDown = ({ key }: KeyboardEvent) => {
    if (key === 'Tab') guarded = undefined
  }

  const options = { capture: true, signal }
  addEventListener('mousedown', pressed, options)
  addEventListener('focusin', focused, options)
  addEventListener('blur', blurred, options)
  addEventListener('keydown', keyDown, options)
}

const isTextField = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && target.matches(':read-write')

/**
 * Uses up the user activation of this page and all its frames. Delegating a capability to the page itself is the only
 * way without a visible effect.
 */
export const consumeActivation = () => {
  if (!navigator.userActivation?.isActive) return
  postMessage(null, { targetOrigin: '/', delegate: 'fullscreen' } as WindowPostMessageOptions)
}
