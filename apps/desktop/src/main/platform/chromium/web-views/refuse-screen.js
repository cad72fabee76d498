// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/**
 * Refuses screen sharing: the browser would show its chooser whatever its permissions say. Runs in the page's own
 * script context, before the page's scripts.
 */
export function refuseScreen() {
  if (!globalThis.MediaDevices) return
  MediaDevices.prototype.getDisplayMedia = async () => {
    throw new DOMException('Permission denied', 'NotAllowedError')
  }
}
