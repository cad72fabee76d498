// What the browser asks the person in a window of its own.
import { plainFileName } from '@pelmoria/contract'
import type { DesktopPlatform } from '../platform'
import { DOWNLOAD_BUTTONS, DOWNLOAD_COPY, MIC_COPY } from './texts'

type Asker = Pick<DesktopPlatform, 'ask'>

const title = 'pelmoria'

/** Once the person has agreed, the operating system may ask too. */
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

/** With a site, all of its files can be allowed. */
export const askDownload = (platform: Asker, fileName: string, site: string | null): Promise<number> =>
  platform.ask({
    title,
    message: DOWNLOAD_COPY.ask(plainFileName(fileName)),
    detail: DOWNLOAD_COPY.where + (site ? DOWNLOAD_COPY.wholeSite(site) : ''),
    buttons: DOWNLOAD_BUTTONS.slice(0, site ? 3 : 2),
    defaultId: 0,
    cancelId: 0,
  })

export const tellDownloadFailed = (platform: Asker, fileName: string): Promise<unknown> =>
  platform.ask({
    title,
    message: DOWNLOAD_COPY.failed(plainFileName(fileName)),
    buttons: [DOWNLOAD_COPY.ok],
    defaultId: 0,
    cancelId: 0,
  })
