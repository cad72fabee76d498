/** The id of a message's element, for scrolling to it. */
export const anchorOf = (messageId: string) => `msg-${messageId}`
