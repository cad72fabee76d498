const MENTION_OR_COMMAND = /@|^\s*[/$]/

/**
 * Whether the program must take the text literally. Agent programs include the file of an "@path" and run a leading
 * "/command" without any approval. Only text that the person typed may do that: not messages of others, nor notes and
 * file names around the typed text.
 */
export const isVerbatim = (text: string, typed: string | null): boolean =>
  typed === null || !text.includes(typed) || MENTION_OR_COMMAND.test(text.replace(typed, '.'))
