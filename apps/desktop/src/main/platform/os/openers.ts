import { access } from 'node:fs/promises'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { TEXTS } from '../texts'
import { type Command, launch, runFirst } from './system-programs'

/** Opens an address with the person's default program for it. */
export async function openExternal(url: string): Promise<void> {
  // Once parsed, the address cannot be mistaken for an option of the program.
  await open(new URL(url).href)
}

/** Opens a file or folder with its default program. If it was moved or deleted, opens its folder instead. */
export async function openPath(file: string): Promise<void> {
  const target = path.resolve(file)
  const isThere = await access(target).then(
    () => true,
    () => false,
  )
  await open(isThere ? target : path.dirname(target))
}

/** Shows a file in the file manager, selected in its folder. */
export async function showInFolder(file: string): Promise<void> {
  const target = path.resolve(file)
  const command = selectCommand(process.platform, target)
  const result = command && (await runFirst([command], { windowsVerbatimArguments: true }))
  // Some desktops have no file manager that can select a file. On Windows the exit code is always 1.
  if (process.platform !== 'win32' && result?.code !== 0) await open(path.dirname(target))
}

/** Explorer accepts quotation marks only around the path, so the argument must be passed verbatim. */
export function selectCommand(system: NodeJS.Platform, target: string): Command | undefined {
  // A Windows path cannot contain a quotation mark, which would end the argument.
  if (system === 'win32' && target.includes('"')) return undefined
  const selected: Record<string, Command> = {
    darwin: ['open', '-R', target],
    win32: ['explorer.exe', `/select,"${target}"`],
    linux: [
      'dbus-send',
      '--session',
      '--print-reply',
      '--dest=org.freedesktop.FileManager1',
      '/org/freedesktop/FileManager1',
      'org.freedesktop.FileManager1.ShowItems',
      // In a list for `dbus-send`, a comma separates the items.
      `array:string:${pathToFileURL(target).href.replaceAll(',', '%2C')}`,
      'string:',
    ],
  }
  return selected[system]
}

async function open(target: string): Promise<void> {
  const openers: Record<string, Command> = {
    darwin: ['open', target],
    win32: ['rundll32.exe', 'url.dll,FileProtocolHandler', target],
    linux: ['xdg-open', target],
  }
  const opener = openers[process.platform]
  if (!opener || !(await launch(opener))) throw new Error(TEXTS.cannotOpen)
}
