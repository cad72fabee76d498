import type { Options } from 'react-markdown'
import { localMediaPath, writtenTarget } from '../media/media-path'

/** A web address that names a host. */
export const isWebLink = (address: string) => /^https?:\/\/[^/\\]/i.test(address)

/** With `+` for the data, a large picture would fail once the browser no longer optimizes expressions. */
const INLINE_IMAGE = /^data:image\/(png|jpeg|webp);base64,[A-Za-z0-9+/]*=*$/

/**
 * The address if the page may contain it, else an empty string. `key` is "href" for a link's target and "src" for a
 * picture's source.
 */
export const safeUrl = (address: string, key: string): string => {
  if (isWebLink(address)) return address
  const allowed = key === 'src' ? INLINE_IMAGE.test(address) : /^(mailto:|#)/i.test(address)
  return allowed ? address : ''
}

const RESULT_LINK = /^\.\.\/image\/((?:results|outputs)\/[^?#]+)$/

/** The path of a generated picture inside the project's image folder; undefined for any other address. */
export const resultFileOf = (src: string): string | undefined => {
  try {
    const file = decodeURIComponent(RESULT_LINK.exec(src)?.[1] ?? '')
    return file && !/\.\.|\\/.test(file) ? file : undefined
  } catch {
    return undefined // an invalid percent escape
  }
}

/** Like `safeUrl`, but also allows generated pictures. */
export const keepResultLinks = (address: string, key: string): string =>
  key === 'src' && resultFileOf(address) ? address : safeUrl(address, key)

/** Like `safeUrl`, but also allows pictures and videos on the PC, by the path that is written in the Markdown text. */
export const keepLocalMedia =
  (text: string): NonNullable<Options['urlTransform']> =>
  (address, key, { position }) => {
    const safe = safeUrl(address, key)
    if (safe || key !== 'src') return safe
    const target = writtenTarget(text.slice(position?.start.offset, position?.end.offset))
    return (target && localMediaPath(target)) ?? ''
  }
