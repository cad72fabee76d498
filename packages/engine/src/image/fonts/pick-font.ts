import { lstatSync } from 'node:fs'
import type { Face } from './face'
import { type Faces, loadFaces } from './load-faces'
import { type FontFamily, type SystemFont, systemFonts } from './system-fonts'
import { FONT_COPY } from './texts'

interface WantedFont {
  /** A family of system fonts, or the absolute path of a font file. */
  font: FontFamily | { file: string }
  bold: boolean
}

interface PickedFont {
  face: Face
  /** No bold face was found, so bold is drawn by thickening a lighter one. */
  synthBold: boolean
}

const isBold = ({ subfamily }: Face): boolean => /bold|heavy|black/i.test(subfamily)

const pickFace = (faces: Faces, bold: boolean): PickedFont => {
  const fitting = faces.filter((face) => isBold(face) === bold)
  const plain = bold
    ? undefined
    : fitting.find(({ subfamily }) => /regular|medium|normal|book/i.test(subfamily))
  const face = plain ?? fitting[0] ?? faces[0]
  return { face, synthBold: bold && !isBold(face) }
}

const isInstalled = ({ path }: SystemFont): boolean =>
  lstatSync(path, { throwIfNoEntry: false })?.isFile() ?? false

/** The installed fonts to try. Leaves out a file with only the other weight if the next one has the wanted weight. */
const candidates = (listed: readonly SystemFont[], bold: boolean): SystemFont[] =>
  listed.filter((font, i) => {
    const next = listed[i + 1]
    const isCollection = font.path.endsWith('.ttc')
    const hasTwin = font.bold !== bold && !isCollection && next?.bold === bold && isInstalled(next)
    return !hasTwin && isInstalled(font)
  })

/** The first face that contains every character of the text, otherwise the one that contains the most. */
const pickSystemFont = async (
  listed: readonly SystemFont[],
  bold: boolean,
  text: string,
): Promise<PickedFont> => {
  const characters = [...text].length
  let best: (PickedFont & { score: number }) | undefined
  for (const { path } of candidates(listed, bold)) {
    const faces = await loadFaces(path).catch(() => undefined) // try the next font
    if (!faces) continue
    const picked = pickFace(faces, bold)
    const score = picked.face.covers(text)
    if (score === characters) return picked
    if (!best || score > best.score) best = { ...picked, score }
  }
  if (!best) throw new Error(FONT_COPY.noSystemFont)
  return best
}

/** Finds a face to draw the text in. `platform` and `environment` default to those of this system. */
export const pickFont = async (
  { font, bold }: WantedFont,
  text: string,
  platform?: NodeJS.Platform,
  environment?: NodeJS.ProcessEnv,
): Promise<PickedFont> =>
  typeof font === 'string'
    ? pickSystemFont(systemFonts(font, platform, environment), bold, text)
    : pickFace(await loadFaces(font.file), bold)
