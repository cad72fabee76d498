import path from 'node:path'
import type { OffscreenOptions } from '../../src/main/platform'
import { openOffscreenPage } from '../../src/main/platform/chromium/offscreen-browser'

/** The part of the platform that exports need: the real offscreen browser, and the built pages and programs. */
export const exportPlatform = () => {
  const resources = String(process.env.PELMORIA_BUILD)
  return {
    paths: { resources },
    offscreen: (options: OffscreenOptions) =>
      openOffscreenPage(path.join(resources, 'ui'), process.env, options),
  }
}
