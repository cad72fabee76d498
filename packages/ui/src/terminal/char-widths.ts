import type { IUnicodeVersionProvider } from '@xterm/xterm'

/** With the vowels and end consonants that join the syllable before them, as in names of files from macOS. */
const JOINED = /[\p{Mn}\p{Me}\p{Cf}\u1160-\u11ff]/u
const WIDE =
  /[\p{Emoji_Presentation}\u1100-\u115f\u2e80-\u303e\u3041-\ua4cf\ua960-\ua97f\uac00-\ud7a3\uf900-\ufaff\ufe10-\ufe19\ufe30-\ufe6f\uff01-\uff60\uffe0-\uffe6\u{20000}-\u{3fffd}]/u
/** Single letters of flags, which programs count as narrow. */
const FLAG_LETTER = /\p{Regional_Indicator}/u

/**
 * How many cells characters take, as the programs in a terminal count them. The view's own table is older than most
 * emoji, and a line with one would be edited in the wrong place.
 */
export const charWidths: IUnicodeVersionProvider = {
  version: 'pelmoria',
  wcwidth(code) {
    if (code < 0x300) return code < 0x20 || (code >= 0x7f && code < 0xa0) ? 0 : 1
    const character = String.fromCodePoint(code)
    if (JOINED.test(character)) return 0
    return WIDE.test(character) && !FLAG_LETTER.test(character) ? 2 : 1
  },
  /** The width in the second and third bit; the first one joins the character to the one before. */
  charProperties(code, before) {
    const width = this.wcwidth(code)
    const widthBefore = (before >> 1) & 3
    return width === 0 && widthBefore > 0 ? (widthBefore << 1) | 1 : width << 1
  },
}
