// Files of Gmail and Drive that are saved on this PC for an agent.

import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { isDeviceName } from '@pelmoria/contract'
import { runProcess } from '../process'

/** A larger file is not downloaded. */
export const DOWNLOAD_MAX = 50 * 1024 * 1024

const NAME_CHARACTERS = 120
/** File systems allow 255; the rest is room for a number such as " (2)". */
const NAME_BYTES = 240

const fits = (name: string) => [...name].length <= NAME_CHARACTERS && Buffer.byteLength(name) <= NAME_BYTES

/** A name and its last extension. */
const split = (name: string): [string, string] => {
  const extension = path.extname(name)
  return [name.slice(0, name.length - extension.length), extension]
}

/** Shortens the stem. Only an extension that leaves no room for one is cut itself. */
const shorten = (name: string): string => {
  const [stem, extension] = fits(`한${path.extname(name)}`) ? split(name) : [name, '']
  const letters = [...stem].slice(0, NAME_CHARACTERS)
  while (!fits(letters.join('') + extension)) letters.pop()
  return (letters.join('') + extension).trim()
}

/** A file name from outside as one that every system can store, and that stays in its folder. */
export const safeName = (given: string): string => {
  const plain = given
    .normalize('NFC')
    .replace(/[\\/:*?"<>|]|[^ -\u{10FFFF}]/gu, '_')
    .trim()
    .replace(/^\.+/, '_')
  const name = shorten(plain) || 'file'
  return isDeviceName(name) ? `_${name}` : name
}

/** Safe names that differ also where letter case does not count. */
export const distinctNames = (names: string[]): string[] => {
  const taken = new Set<string>()
  return names.map(safeName).map((first) => {
    const [stem, extension] = split(first)
    let name = first
    for (let n = 2; taken.has(name.toLowerCase()); n++) name = `${stem} (${n})${extension}`
    taken.add(name.toLowerCase())
    return name
  })
}

/** Saves the bytes under a safe name in the folder of a mail's or file's id, and returns the path. */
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

/** Tells the operating system that the file came from the internet. */
export const markDownloaded = async (file: string): Promise<void> => {
  try {
    if (process.platform === 'darwin') {
      const mark = `0081;${Math.floor(Date.now() / 1000).toString(16)};pelmoria;`
      await runProcess('xattr', ['-w', 'com.apple.quarantine', mark, file])
    } else if (process.platform === 'win32') {
      await writeFile(`${file}:Zone.Identifier`, '[ZoneTransfer]\r\nZoneId=3\r\n')
    }
  } catch {
    // Not every file system keeps such marks; the file is saved all the same.
  }
}
