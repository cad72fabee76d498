import { isBrowserKey, isReloadKey } from '@pelmoria/contract'

/**
 * Blocks the browser's own shortcuts, since the window does not receive key presses inside a frame. Call it after
 * `document.open`, which removes listeners.
 */
export const guardKeys = () =>
  addEventListener(
    'keydown',
    (event) => (isBrowserKey(event) || isReloadKey(event)) && event.preventDefault(),
    true,
  )
