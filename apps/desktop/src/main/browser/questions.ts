// The browser's questions to the person, each in a window of its own.
import { plainFileName } from '@pelmoria/contract'
import type { DesktopPlatform } from '../platform'
import { DOWNLOAD_BUTTONS, DOWNLOAD_COPY, MIC_COPY } from './texts'

type Asker = Pick<DesktopPlatform, 'ask'>

const title = 'pelmoria'

/** Asks the person, and then the operating system, which may ask again. */
export const askMic = async (
  platform: Pick<DesktopPlatform, 'ask' | 'requestMicrophoneAccess'>,
  url: string,
): Promise<boolean> =>
  (await platform.ask({
    title,
    message: MIC_COPY.ask,
    detail: `${url}\n\n${MIC_COPY.detail}`,
    buttons: [MIC_COPY.decline, MIC_COPY.allow],
    defaultId: 1,
    cancelId: 0,
  })) === 1 && platform.requestMicrophoneAccess().catch(() => false)

/** If `site` is given, the person can also allow all of its files. */
export const askDownload = (platform: Asker, fileName: string, site: string | null): Promise<number> =>
  platform.ask({
    title,
    message: DOWNLOAD_COPY.ask(plainFileName(fileName)),
    detail: DOWNLOAD_COPY.where + (site ? DOWNLOAD_COPY.wholeSite(site) : ''),
    buttons: DOWNLOAD_BUTTONS.slice(0, site ? 3 : 2),
    defaultId: 0,
    cancelId: 0,
  })

export const showDownloadFailed = (platform: Asker, fileName: string): Promise<unknown> =>
  platform.ask({
    title,
    message: DOWNLOAD_COPY.failed(plainFileName(fileName)),
    buttons: [DOWNLOAD_COPY.ok],
    defaultId: 0,
    cancelId: 0,
  })
