// Files of Gmail and Drive that are saved on this PC for an agent.

import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { safeFileName } from '@pelmoria/contract'
import { runProcess } from '../process'

/** A larger file is not downloaded. */
export const DOWNLOAD_MAX = 50 * 1024 * 1024

/** Makes a name from outside safe. Slashes, as in "A/B", are replaced and do not separate folders. */
export const safeName = (given: string): string =>
  safeFileName(given.replace(/[\\/]/g, '_').replace(/^\s*\.+/, '_'))

/** Makes the names safe, and distinct even where letter case does not count. */
export const distinctNames = (names: string[]): string[] => {
  const taken = new Set<string>()
  return names.map(safeName).map((first) => {
    const { name: stem, ext } = path.parse(first)
    let name = first
    for (let n = 2; taken.has(name.toLowerCase()); n++) name = `${stem} (${n})${ext}`
    taken.add(name.toLowerCase())
    return name
  })
}

/** Saves the bytes in the folder of a mail's or file's id, and returns the path. `name` must already be safe. */
export const saveDownload = async (
  parent: string,
  id: string,
  name: string,
  bytes: Uint8Array,
): Promise<string> => {
  const file = path.join(parent, id.replace(/[^\w-]/g, ''), name)
  await mkdir(path.dirname(file), { recursive: true })
  await writeFile(file, bytes)
  return file
}

/** Marks the file as downloaded from the internet, for the operating system's warnings. */
export const markDownloaded = async (file: string): Promise<void> => {
  try {
    if (process.platform === 'darwin') {
      const mark = `0081;${Math.floor(Date.now() / 1000).toString(16)};pelmoria;`
      await runProcess('xattr', ['-w', 'com.apple.quarantine', mark, file])
    } else if (process.platform === 'win32') {
      await writeFile(`${file}:Zone.Identifier`, '[ZoneTransfer]\r\nZoneId=3\r\n')
    }
  } catch {
    // Not every file system supports such marks. The file is saved anyway.
  }
}
