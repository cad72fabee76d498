import { ASSETS_DIR, extensionOf, isDeviceName, typeOfBytes } from '@pelmoria/contract'
import { srcOf } from './picture-path'

const MAX_NAME_POINTS = 60

/** Checks step by step: with one regular expression, the time would double with every comment. */
const startsLikeSvg = (head: string): boolean => {
  let rest = head.toLowerCase().trimStart() // `trimStart` also removes a byte-order mark.
  const skip = (open: string, close: string): boolean => {
    const end = rest.startsWith(open) ? rest.indexOf(close, open.length) : -1
    if (end !== -1) rest = rest.slice(end + close.length).trimStart()
    return end !== -1
  }
  const skipComments = (): void => {
    while (skip('<!--', '-->'));
  }
  skip('<?xml', '>')
  skipComments()
  skip('<!doctype', '>')
  skipComments()
  return /^<svg[\s>]/.test(rest) && !head.includes('\0')
}

/** The file extension for a picture, by its first bytes and whatever its name says. Null if it is no picture. */
export const pictureKind = (bytes: Buffer): string | null => {
  const type = typeOfBytes(bytes)
  if (type?.startsWith('image/')) return extensionOf(type) ?? null
  return startsLikeSvg(bytes.toString('utf8', 0, 4096)) ? 'svg' : null
}

/** Changes a file name so that it is valid on every system and as a picture path. */
export const cleanAssetName = (name: string, kind: string): string => {
  const cleaned = (name.normalize('NFC').split(/[/\\]/).at(-1) ?? '')
    .replace(/\.[^.]*$/, '')
    .replace(/[^\p{L}\p{M}\p{N}_.-]+/gu, '-')
    .replace(/\.+/g, '-')
    .replace(/^[\p{M}_-]+/u, '')
  const stem = [...cleaned].slice(0, MAX_NAME_POINTS).join('').replace(/-+$/, '') || 'image'
  const file = `${isDeviceName(stem) ? '_' : ''}${stem}.${kind}`
  return srcOf(`${ASSETS_DIR}/${file}`) ? file : `image.${kind}`
}
