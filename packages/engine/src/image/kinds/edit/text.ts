/*
 * Writes text on pictures in a known font family or a font file from the conversation's folder.
 * `checkText` looks at the parameters alone, without touching the disk. The file is looked up by
 * `fontOf`, once for the salt and again for the run, so a missing file shows up there and not in
 * the check.
 */
import type { FlowNode } from '@pelmoria/contract'
import type { NodeKinds } from '../../flow/node-kind'
import { FONT_MAX_BYTES } from '../../fonts/load-faces'
import type { FontFamily } from '../../fonts/system-fonts'
import { TEXT_ALIGN, TEXT_VALIGN, type TextParams } from '../../fonts/text-params'
import { FONT_COPY } from '../../fonts/texts'
import { hashFile } from '../../media/hash-file'
import { folderFile } from '../folder-file'
import { first, only, optBool, optColor, optEnum, optNum, str } from '../params'
import { editAll, FREE_EDIT } from './edit-kind'
import { FONT_FILE_COPY } from './texts'

/**
 * `satisfies` makes the compiler refuse a name that `TextParams` lacks, but it does not notice one
 * that is missing from this list.
 */
const PARAMS = [
  'text',
  'font',
  'bold',
  'size',
  'color',
  'x',
  'y',
  'align',
  'valign',
  'max_width',
  'line_height',
  'outline',
  'outline_width',
  'box',
  'box_padding',
  'opacity',
] as const satisfies (keyof TextParams)[]

const TEXT_MAX = 2000
/**
 * Undefined and the empty string count as known, and `fontOf` turns both into "sans".
 */
const FAMILIES: readonly unknown[] = [undefined, '', 'sans', 'serif']
const FONT_FILE = /\.(?:ttf|otf|ttc)$/i

/** The full path of a font file that a node names. */
export const fontFile = (cwd: string, name: string): string => {
  // The ending is tested first, so another kind of file is refused before its path is looked up.
  if (!FONT_FILE.test(name)) throw new Error(FONT_FILE_COPY.wrongType)
  return folderFile(cwd, name, FONT_MAX_BYTES, FONT_FILE_COPY)
}

/** The node's font: a known family, "sans" by default, or else a font file. */
const fontOf = ({ params }: FlowNode, cwd: string): TextParams['font'] =>
  FAMILIES.includes(params.font)
    ? (params.font as FontFamily) || 'sans'
    : { file: fontFile(cwd, str(params.font)) }

export const checkText = ({ params }: FlowNode): string | null =>
  first(
    only(params, PARAMS),
    () => (str(params.text).trim() ? null : 'params.text is required'),
    () => (str(params.text).length > TEXT_MAX ? `text is too long (${TEXT_MAX})` : null),
    () =>
      FAMILIES.includes(params.font) || FONT_FILE.test(str(params.font))
        ? null
        : 'font must be "sans", "serif" or a .ttf/.otf/.ttc file in this conversation\'s folder',
    optBool(params, 'bold'),
    optNum(params, 'size', 0.005, 1),
    optColor(params, 'color'),
    optNum(params, 'x', -1, 2),
    optNum(params, 'y', -1, 2),
    optEnum(params, 'align', TEXT_ALIGN),
    optEnum(params, 'valign', TEXT_VALIGN),
    optNum(params, 'max_width', 0.05, 4),
    optNum(params, 'line_height', 0.5, 4),
    optColor(params, 'outline'),
    optNum(params, 'outline_width', 0, 0.5),
    optColor(params, 'box'),
    optNum(params, 'box_padding', 0, 2),
    optNum(params, 'opacity', 0, 1),
  )

/** The node kind that writes text on pictures. */
export const TEXT_KIND: NodeKinds<'text'> = {
  text: {
    ...FREE_EDIT,
    check: checkText,
    // The parameters hold just the file's name, so its contents are hashed: a font replaced under
    // the same name gives another salt. A family needs none.
    salt: async (node, cwd) => {
      const font = fontOf(node, cwd)
      return typeof font === 'object' ? hashFile(font.file) : undefined
    },
    run: editAll(async (images, { node, cwd, pixels, signal, note }) => {
      // The font from the parameters is replaced by the resolved one, which is a family or a full
      // path.
      const text = { ...(node.params as unknown as TextParams), font: fontOf(node, cwd) }
      // One text goes in, so the first list of the answer is the one for it. Missing emoji lead to
      // a note, and the drawing goes on.
      const [missing = []] = await pixels.run('missingEmoji', { texts: [text] }, signal)
      if (missing.length > 0) note(FONT_COPY.missingEmoji(missing))
      return pixels.run('textOnImages', { images, text }, signal)
    }),
  },
}
