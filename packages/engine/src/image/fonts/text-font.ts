import type { PathCommand } from 'fontkit'
import type { Color } from '../pixels/color'
import type { EmojiFont, EmojiPicture } from './emoji-font'
import type { Face } from './face'

const letters = new Intl.Segmenter()

const MAY_BE_EMOJI = /\p{Extended_Pictographic}|\p{Regional_Indicator}|\ufe0f/u
/** Others, such as "☀" and "©", are signs of the text unless a selector follows. */
const IN_COLOR = /\p{Emoji_Presentation}|\ufe0f/u

export const mayHaveEmoji = (text: string): boolean => MAY_BE_EMOJI.test(text)

/** The text that decides on its font: one emoji must not change the letters around it. */
export const withoutEmoji = (text: string): string =>
  mayHaveEmoji(text)
    ? [...letters.segment(text)].flatMap(({ segment }) => (IN_COLOR.test(segment) ? [] : segment)).join('')
    : text

/** The font of a text, together with the colour font for its emoji. */
export class TextFont {
  constructor(
    readonly face: Face,
    private readonly emoji: EmojiFont | undefined,
  ) {}

  /** The text without the emoji that neither font has. Those whose sign the text's own font has become that sign. */
  drawable(text: string): { text: string; missing: string[] } {
    if (!mayHaveEmoji(text)) return { text, missing: [] }
    const missing: string[] = []
    const kept = [...letters.segment(text)].map(({ segment }) => {
      if (!mayHaveEmoji(segment) || this.isInColor(segment)) return segment
      const [sign = ''] = segment
      if (this.face.covers(sign)) return sign
      missing.push(segment)
      return '\0'
    })
    // A blank that only parted an emoji from the text goes with it, or the line would stand off its place.
    const rest = kept.join('').replace(/(^|\s)(?:\0+ ?)+/gm, '$1')
    return { text: rest.replaceAll('\0', ''), missing }
  }

  width(line: string, px: number): number {
    return this.parts(line).reduce((width, part) => width + this.widthOf(part, px), 0)
  }

  /** The outline of a line's letters, and the pictures of its emoji. */
  draw(line: string, px: number, x: number, baseline: number, color: Color) {
    const outline: PathCommand[] = []
    const pictures: EmojiPicture[] = []
    let pen = x
    for (const part of this.parts(line)) {
      if (part.inColor) pictures.push(...(this.emoji?.draw(part.text, px, pen, baseline, color) ?? []))
      else outline.push(...this.face.outline(part.text, px, pen, baseline))
      pen += this.widthOf(part, px)
    }
    return { outline, pictures }
  }

  private isInColor(letter: string): boolean {
    if (!this.emoji || !mayHaveEmoji(letter)) return false
    const isSign = !IN_COLOR.test(letter) && this.face.covers(letter) === [...letter].length
    return !isSign && this.emoji.has(letter)
  }

  private widthOf({ text, inColor }: Part, px: number): number {
    return (inColor && this.emoji ? this.emoji : this.face).width(text, px)
  }

  /** Splits a line where the font changes. */
  private parts(line: string): Part[] {
    if (!this.emoji || !mayHaveEmoji(line)) return [{ text: line, inColor: false }]
    const parts: Part[] = []
    for (const { segment } of letters.segment(line)) {
      const inColor = this.isInColor(segment)
      const last = parts.at(-1)
      if (last && !last.inColor && !inColor) last.text += segment
      else parts.push({ text: segment, inColor })
    }
    return parts
  }
}

interface Part {
  text: string
  inColor: boolean
}
