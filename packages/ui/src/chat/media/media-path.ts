const IMAGE_EXT = /\.(png|jpe?g|webp|gif)$/i
const VIDEO_EXT = /\.(mp4|m4v|mov|webm)$/i

export const isVideoPath = (path: string): boolean => VIDEO_EXT.test(path)

/** Returns the path if it can be that of a picture or video on the PC. Web addresses and network shares are refused. */
export const localMediaPath = (path: string): string | undefined => {
  if (!IMAGE_EXT.test(path) && !isVideoPath(path)) return undefined
  const onDrive = /^[a-z]:[\\/]/i.test(path)
  const elsewhere = /^([a-z][a-z\d+.-]*:|[\\/]{2})/i.test(path)
  return onDrive || !elsewhere ? path : undefined
}

/** The title of a Markdown picture: a space, then text in quotes or brackets. */
const TITLE = /[ \t]+("[^"\r\n]*"|'[^'\r\n]*'|\([^()\r\n]*\))$/

/** The target of a Markdown picture exactly as written. The parser would normalise it. */
export const writtenTarget = (source: string): string | undefined => {
  const picture = source.trim()
  if (!picture.startsWith('![') || !picture.endsWith(')')) return undefined
  const rest = picture.slice(0, -1).trimEnd().replace(TITLE, '')
  const opening = rest.endsWith('>') ? rest.lastIndexOf('](<') : -1
  if (opening >= 0) return /^[^<>\r\n]+$/.exec(rest.slice(opening + 3, -1))?.[0]
  return /^[^\s<>]+$/.exec(rest.slice(rest.lastIndexOf('](') + 2))?.[0]
}
