// Agent programs act on some texts by themselves, without any approval. These make such a text mean only what it says.
import { isAtLeast } from './versions'

/** From this version on Claude takes a message as verbatim when it is marked so. */
const CLAUDE_VERBATIM = '2.1.248'

/** A leading "/command" or "$skill" is run by the program itself. */
export const notACommand = (text: string): string => (/^\s*[/$]/.test(text) ? `Message:\n${text}` : text)

/** The file that a word "@path" names is read in. Mail addresses stay as they are. */
export const withoutMentions = (text: string): string => text.replace(/(?<!\w)@/g, '＠')

/** A verbatim text for Claude programs that may be too old for the mark. */
export const inertForOldClaude = (text: string, version: string | null | undefined): string =>
  isAtLeast(version, CLAUDE_VERBATIM) === false ? notACommand(withoutMentions(text)) : text
