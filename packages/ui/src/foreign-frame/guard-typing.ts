import { foreignFrameHasFocus } from '../kit/foreign-focus'

/**
 * How long a newly focused text field takes the focus back from frames. A frame may have requested the focus before its
 * activation was ended.
 */
const GRAB_MS = 1000
/** How long to wait for the frame to report a click. If it reports one, the person has moved the focus there. */
const REPORT_MS = 100

/**
 * Prevents frames from taking the focus away from a text field. The browser lets a frame take the focus for some
 * seconds after a click or key in it ("user activation"), and each key that it then receives extends that time. So the
 * activation is ended when a text field gets the focus.
 */
export const guardTyping = (tookFocusUninvited: () => boolean, signal: AbortSignal) => {
  let guarded: { field: HTMLElement; until: number } | undefined

  // On "mousedown", before the focus moves: a frame that notices the loss of the focus could at once take it back.
  const pressed = ({ target }: MouseEvent) => {
    if (isTextField(target) && foreignFrameHasFocus()) consumeActivation()
  }
  const focused = ({ target }: FocusEvent) => {
    guarded = undefined
    if (!isTextField(target)) return
    consumeActivation()
    guarded = { field: target, until: performance.now() + GRAB_MS }
  }
  /** When a frame takes the focus, the browser reports it as a "blur" of the window. */
  const blurred = ({ target }: FocusEvent) => {
    if (target !== window || !guarded || performance.now() > guarded.until) return
    setTimeout(() => tookFocusUninvited() && guarded?.field.focus(), REPORT_MS)
  }
  /** With Tab the person leaves the field, so the focus must not return to it. */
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
