/*
 * Builds one self-contained Markdown text from up to six results. The files are checked first,
 * then rendered as JPEGs at ever smaller sizes until the embedded pictures fit together. One size
 * applies to all of them.
 */
import { sniff } from '../media/media-types'
import { firstBytes } from '../media/media-value'
import type { Pixels } from '../pixels/pixels'
import { altOf, checkedFiles, plainTitle } from './result-documents'
import { RESULT_COPY } from './texts'

const MAX_FILES = 6
const ROOM_SIDES = [1024, 768, 512, 384]
const ROOM_IMAGES_MAX_CHARS = 440_000
const QUALITY = 80

/** Results as Markdown with embedded pictures, sized to fit into a room's document. */
export const roomNote = async (
  cwd: string,
  { files: given, title }: { files: readonly string[]; title: string },
  pixels: Pixels,
): Promise<string> => {
  const files = checkedFiles(cwd, given, MAX_FILES)
  // Runs through all files before the first rendering, so a bad last file costs no encoding.
  for (const { path } of files) {
    const type = sniff(firstBytes(path))
    if (type === null) throw new Error(RESULT_COPY.noFile)
    if (type === 'image/webp') throw new Error(RESULT_COPY.webp)
  }
  for (const side of ROOM_SIDES) {
    const pictures: string[] = []
    for (const { file, path } of files) {
      const jpeg = await pixels.run('preview', { file: path, side, quality: QUALITY })
      if (!jpeg) throw new Error(RESULT_COPY.tooBig)
      pictures.push(`![${altOf(file)}](data:image/jpeg;base64,${Buffer.from(jpeg).toString('base64')})`)
    }
    // Measures base64 text, which has four characters for three bytes: 440,000 characters hold
    // about 330,000 bytes of JPEG. Separators and the closing line are not counted.
    if (pictures.join('').length <= ROOM_IMAGES_MAX_CHARS) {
      return `${pictures.join('\n\n')}\n\n_ImagePelmoria · ${plainTitle(title, /[_*]/g)}_\n`
    }
  }
  throw new Error(RESULT_COPY.tooBig)
}
