import type { Options } from 'react-markdown'
import { localMediaPath, writtenTarget } from '../media/media-path'

/** A web address that names a host. */
export const isWebLink = (address: string) => /^https?:\/\/[^/\\]/i.test(address)

const INLINE_IMAGE = /^data:image\/(png|jpeg|webp);base64,[A-Za-z0-9+/]+=*$/

/** The address as it may stand in the page, or nothing: "href" names a link's target, "src" a picture's source. */
export const safeUrl = (address: string, key: string): string => {
  if (isWebLink(address)) return address
  const allowed = key === 'src' ? INLINE_IMAGE.test(address) : /^(mailto:|#)/i.test(address)
  return allowed ? address : ''
}

const RESULT_LINK = /^\.\.\/image\/((?:results|outputs)\/[^?#]+)$/

/** The generated picture that a document's address names, as a path inside the project's image folder. */
export const resultFileOf = (src: string): string | undefined => {
  try {
    const file = decodeURIComponent(RESULT_LINK.exec(src)?.[1] ?? '')
    return file && !/\.\.|\\/.test(file) ? file : undefined
  } catch {
    return undefined // a broken percent sign
  }
}

/** As `safeUrl`, but the source of a generated picture stays. */
export const keepResultLinks = (address: string, key: string): string =>
  key === 'src' && resultFileOf(address) ? address : safeUrl(address, key)

/** As `safeUrl`, but a picture or video on the PC stays, as the path that the Markdown text names. */
export const keepLocalMedia =
  (text: string): NonNullable<Options['urlTransform']> =>
  (address, key, { position }) => {
    const safe = safeUrl(address, key)
    if (safe || key !== 'src') return safe
    const target = writtenTarget(text.slice(position?.start.offset, position?.end.offset))
    return (target && localMediaPath(target)) ?? ''
  }
