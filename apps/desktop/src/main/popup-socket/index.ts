/*
 * Connects the network daemon with the desktop platform. `installDaemon` puts the daemon's program
 * in its managed place, and `openPopupSocket` turns its messages and questions into the platform's
 * notifications and dialogs until the application quits.
 */
import path from 'node:path'
import { managedBin } from '@pelmoria/engine/basics'
import type { DesktopPlatform } from '../platform'
import { installManagedBinary } from './managed-binary'
import type { PopupUi } from './popup-connection'
import { servePopups } from './serve-popups'

const TEXTS = { decline: '거절', post: '올리기' }

/** Installs or updates the network daemon's program. Only a packaged build contains one. */
export const installDaemon = ({ paths, packaged }: DesktopPlatform): Promise<string | null> => {
  const { env, platform } = process
  const destination = managedBin(paths.home, platform)
  // An unpackaged build passes undefined, so `installManagedBinary` gets no shipped program to
  // copy.
  const shipped = packaged ? path.join(paths.resources, path.basename(destination)) : undefined
  return installManagedBinary(shipped, { destination, env, platform })
}

/** Lets the network daemon show messages and questions to the person, until the application quits. */
export const openPopupSocket = (platform: DesktopPlatform): void => {
  const ui: PopupUi = {
    notify: (title, body) => void platform.notify({ title, body }),
    ask: async (title, request, question) => {
      const chosen = await platform.ask({
        title,
        message: question,
        detail: request || undefined,
        buttons: [TEXTS.decline, TEXTS.post],
        defaultId: 1,
        cancelId: 0,
      })
      // The number is an index into `buttons`: 1 is the button that posts. Cancelling gives
      // `cancelId`, 0, and so counts as a refusal, not as a missing answer.
      return { approve: chosen === 1 }
    },
  }
  const stopPopups = servePopups(ui, {
    home: platform.paths.home,
    env: process.env,
    platform: process.platform,
    onError: (error) => console.error('[pelmoria] app pop-ups not registered: socket unavailable', error),
  })
  platform.onBeforeQuit(stopPopups)
}
