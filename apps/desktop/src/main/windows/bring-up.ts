import type { AppWindow } from '../platform'

/** Puts a window before the person, wherever it was. */
export const bringUp = async (window: AppWindow): Promise<void> => {
  if (window.minimized) await window.restore()
  await window.show()
  await window.focus()
}
