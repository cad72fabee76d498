import { mkdir } from 'node:fs/promises'
import type { AppWindow, DesktopPlatform, Sender } from '../platform'

interface ShellChannels {
  platform: DesktopPlatform
  /** The windows whose pages may ask. */
  windows(): AppWindow[]
  /** Where choosing a folder begins. */
  projectsFolder: string
}

const WEB_ADDRESS = /^https?:\/\//i

/** The folders and links that a page reaches through the desktop. */
export const registerShellChannels = ({ platform, windows, projectsFolder }: ShellChannels): void => {
  /** Runs only for a trusted page that names a path or an address; everyone else gets nothing. */
  const withText =
    (run: (text: string) => Promise<void>) =>
    async (sender: Sender, text: unknown): Promise<void> => {
      if (sender.trustedBy(...windows()) && typeof text === 'string') await run(text)
    }

  platform.handle('shell:pickFolder', async (sender) => {
    if (!sender.trustedBy(...windows())) return null
    await mkdir(projectsFolder, { recursive: true }).catch(() => {}) // the chooser then begins elsewhere
    return platform.pickFolder({ start: projectsFolder, parent: sender.window ?? undefined })
  })
  platform.handle('shell:openPath', withText(platform.openPath))
  platform.handle('shell:showInFolder', withText(platform.showInFolder))
  platform.handle(
    'shell:openExternal',
    withText(async (url) => {
      if (WEB_ADDRESS.test(url)) await platform.openExternal(url)
    }),
  )
}
