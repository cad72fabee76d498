const MENTION_OR_COMMAND = /@|^\s*[/$]/

/**
 * Agent programs read in the file of an "@path" and run a leading "/command" without any approval. That is for what
 * the person typed alone, not for others' messages, nor for the notes and file names that surround the person's.
 */
export const isVerbatim = (text: string, typed: string | null): boolean =>
  typed === null || !text.includes(typed) || MENTION_OR_COMMAND.test(text.replace(typed, '.'))
