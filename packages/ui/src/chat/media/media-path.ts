const IMAGE_EXT = /\.(png|jpe?g|webp|gif)$/i
const VIDEO_EXT = /\.(mp4|m4v|mov|webm)$/i

export const isVideoPath = (path: string): boolean => VIDEO_EXT.test(path)

/** The path, if it can be that of a picture or video on the PC: no web address and no network share. */
export const localMediaPath = (path: string): string | undefined => {
  if (!IMAGE_EXT.test(path) && !isVideoPath(path)) return undefined
  const onDrive = /^[a-z]:[\\/]/i.test(path)
  const elsewhere = /^([a-z][a-z\d+.-]*:|[\\/]{2})/i.test(path)
  return onDrive || !elsewhere ? path : undefined
}

/** A title: a blank, then words in quotes or brackets. */
const TITLE = /[ \t]+("[^"\r\n]*"|'[^'\r\n]*'|\([^()\r\n]*\))$/

/** The target of a Markdown picture to the letter, which the parser would normalise. */
export const writtenTarget = (source: string): string | undefined => {
  const picture = source.trim()
  if (!picture.startsWith('![') || !picture.endsWith(')')) return undefined
  const rest = picture.slice(0, -1).trimEnd().replace(TITLE, '')
  const opening = rest.endsWith('>') ? rest.lastIndexOf('](<') : -1
  if (opening >= 0) return /^[^<>\r\n]+$/.exec(rest.slice(opening + 3, -1))?.[0]
  return /^[^\s<>]+$/.exec(rest.slice(rest.lastIndexOf('](') + 2))?.[0]
}
