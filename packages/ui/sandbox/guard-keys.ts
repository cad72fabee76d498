import { isBrowserKey, isReloadKey } from '@pelmoria/contract'

/** The window's own guard does not see the keys of a frame. Call it after `document.open`, which removes listeners. */
export const guardKeys = () =>
  addEventListener(
    'keydown',
    (event) => (isBrowserKey(event) || isReloadKey(event)) && event.preventDefault(),
    true,
  )
