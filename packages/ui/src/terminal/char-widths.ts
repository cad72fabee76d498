import type { IUnicodeVersionProvider } from '@xterm/xterm'

/**
 * Includes Hangul vowels and final consonants. In decomposed text, such as file names from macOS, they join the
 * syllable before them.
 */
const JOINED = /[\p{Mn}\p{Me}\p{Cf}\u1160-\u11ff]/u
const WIDE =
  /[\p{Emoji_Presentation}\u1100-\u115f\u2e80-\u303e\u3041-\ua4cf\ua960-\ua97f\uac00-\ud7a3\uf900-\ufaff\ufe10-\ufe19\ufe30-\ufe6f\uff01-\uff60\uffe0-\uffe6\u{20000}-\u{3fffd}]/u
/** The single letters that flag emoji consist of. Programs count each of them as narrow. */
const FLAG_LETTER = /\p{Regional_Indicator}/u

/**
 * The number of cells that a character takes, as programs in a terminal count them. The view's built-in table is older
 * than most emoji, so editing a line with one would change the wrong place.
 */
export const charWidths: IUnicodeVersionProvider = {
  version: 'pelmoria',
  wcwidth(code) {
    if (code < 0x300) return code < 0x20 || (code >= 0x7f && code < 0xa0) ? 0 : 1
    const character = String.fromCodePoint(code)
    if (JOINED.test(character)) return 0
    return WIDE.test(character) && !FLAG_LETTER.test(character) ? 2 : 1
  },
  /** Bits 1 and 2 hold the width. Bit 0 joins the character to the one before. */
  charProperties(code, before) {
    const width = this.wcwidth(code)
    const widthBefore = (before >> 1) & 3
    return width === 0 && widthBefore > 0 ? (widthBefore << 1) | 1 : width << 1
  },
}
