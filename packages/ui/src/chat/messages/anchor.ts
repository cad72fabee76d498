/** The page element of a message of the person or the AI, for scrolling to it. */
export const anchorOf = (messageId: string) => `msg-${messageId}`
