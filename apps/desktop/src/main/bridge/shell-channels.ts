import { mkdir } from 'node:fs/promises'
import { FOLDERS_CHANNELS } from '@pelmoria/contract'
import type { AppWindow, DesktopPlatform, Sender } from '../platform'
import { registerFolderList } from './folder-list'
import { serve } from './serve'

interface ShellChannels {
  platform: DesktopPlatform
  /** The windows whose pages may use these channels. */
  windows(): AppWindow[]
  /** Where the folder chooser opens. */
  projectsFolder: string
}

const WEB_ADDRESS = /^https?:\/\//i

/** Registers the channels through which pages choose folders, and open files, folders and links. */
export const registerShellIpc = ({ platform, windows, projectsFolder }: ShellChannels): void => {
  const askPage = registerFolderList(platform)
  const pickFolder = async (sender: Sender) => {
    await mkdir(projectsFolder, { recursive: true }).catch(() => {}) // the chooser then opens elsewhere
    const chosen = await platform.pickFolder({ start: projectsFolder, parent: sender.window })
    return chosen === undefined ? askPage(sender.window, projectsFolder) : chosen
  }

  serve(
    platform,
    FOLDERS_CHANNELS,
    { from: windows, refused: () => undefined },
    {
      pickFolder: { run: pickFolder, refused: () => null },
      openPath: opener(platform.openPath),
      showInFolder: opener(platform.showInFolder),
      openExternal: opener(async (url) => {
        if (WEB_ADDRESS.test(url)) await platform.openExternal(url)
      }),
    },
  )
}

/** Makes a handler that opens a path or an address. Pages do not wait for the answer, so failures are only logged. */
const opener =
  (open: (target: string) => Promise<void>) =>
  async (_sender: Sender, target: unknown): Promise<void> => {
    if (typeof target !== 'string') return
    await open(target).catch((error: Error) => console.error('[pelmoria] could not open:', error.message))
  }
