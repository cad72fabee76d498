// Agent programs act on some patterns in a message without any approval. These functions disable the patterns.
import { isAtLeast } from './versions'

/** From this version on Claude takes a message literally if it is marked as verbatim. */
const CLAUDE_VERBATIM = '2.1.248'

/** Keeps the program from running a leading "/command" or "$skill". */
export const withInertCommand = (text: string): string => (/^\s*[/$]/.test(text) ? `Message:\n${text}` : text)

/**
 * Writes "@path" with a full-width "＠", so that the program does not include that file. Mail addresses stay as they
 * are.
 */
export const withoutMentions = (text: string): string => text.replace(/(?<!\w)@/g, '＠')

/** Disables commands and mentions for a version of Claude that cannot be told to take a message literally. */
export const inertForOldClaude = (text: string, version: string | null | undefined): string =>
  isAtLeast(version, CLAUDE_VERBATIM) === false ? withInertCommand(withoutMentions(text)) : text
