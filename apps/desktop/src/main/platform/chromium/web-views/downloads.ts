import { constants } from 'node:fs'
import { copyFile, link, mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import type { Download } from '../../web-views'
import type { Session } from '../devtools'

type Arriving = Pick<Download, 'name' | 'saveAs' | 'cancel'>

/**
 * The browser cannot pause a download until the person has answered. So each file is saved to a private folder, and
 * moved once it is allowed.
 */
export async function catchDownloads(
  browser: Session,
  folder: string,
  onDownload: (frameId: string, download: Arriving) => void,
): Promise<void> {
  const running = new Map<string, (complete: boolean) => void>()
  browser.on('Browser.downloadProgress', ({ guid, state }) => {
    if (state === 'inProgress') return
    running.get(guid)?.(state === 'completed')
    running.delete(guid)
  })
  browser.on('Browser.downloadWillBegin', ({ frameId, guid, suggestedFilename }) => {
    const file = path.join(folder, guid)
    const ended = new Promise<boolean>((resolve) => running.set(guid, resolve))
    const remove = () => rm(file, { force: true }).catch(() => {}) // then it is deleted at the next start
    onDownload(frameId, {
      name: suggestedFilename,
      saveAs: async (target) => {
        try {
          if (!(await ended)) throw new Error('the download broke off')
          await mkdir(path.dirname(target), { recursive: true })
          // Neither call replaces an existing file. A hard link fails between two disks.
          await link(file, target).catch(() => copyFile(file, target, constants.COPYFILE_EXCL))
        } finally {
          await remove()
        }
      },
      cancel: () => {
        browser.send('Browser.cancelDownload', { guid }).catch(() => {}) // it has already ended
        void ended.then(remove)
      },
    })
  })
  // Delete the downloads of an earlier run that the person never allowed.
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await browser.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  })
}
