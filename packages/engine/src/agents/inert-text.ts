// Agent programs act on some patterns in a message without any approval. These functions disable the patterns.
import { isAtLeast } from './versions'

/** From this version on Claude takes a message literally if it is marked as verbatim. */
const CLAUDE_VERBATIM = '2.1.248'

/** Keeps the program from running a leading "/command" or "$skill". */
export const withoutCommand = (text: string): string => (/^\s*[/$]/.test(text) ? `Message:\n${text}` : text)

/** Keeps the program from including the file of a word "@path". Mail addresses stay as they are. */
export const withoutMentions = (text: string): string => text.replace(/(?<!\w)@/g, '＠')

/** Disables both patterns for Claude programs that may be too old for the mark. */
export const inertForOldClaude = (text: string, version: string | null | undefined): string =>
  isAtLeast(version, CLAUDE_VERBATIM) === false ? withoutCommand(withoutMentions(text)) : text
