/** The model writes dots and dashes for noise, so a text without a letter or digit becomes empty. */
export const spokenText = (text: string): string => (/[\p{L}\p{N}]/u.test(text) ? text.trim() : '')

/** The text of a piece of audio, from the texts of its segments. */
export const pieceText = (texts: readonly string[]): string => spokenText(texts.join(' '))
