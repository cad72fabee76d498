// @ts-nocheck -- runs in a page, and the process is compiled without the types of one

/** Runs among the page's own scripts, before any of them. The browser's chooser comes up whatever its settings say. */
export function refuseScreen() {
  if (!globalThis.MediaDevices) return
  MediaDevices.prototype.getDisplayMedia = async () => {
    throw new DOMException('Permission denied', 'NotAllowedError')
  }
}
