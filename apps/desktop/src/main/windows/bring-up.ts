import type { AppWindow } from '../platform'

/** Restores a window if necessary, and brings it to the front. */
export const bringUp = async (window: AppWindow): Promise<void> => {
  if (window.minimized) await window.restore()
  await window.show()
  await window.focus()
}
