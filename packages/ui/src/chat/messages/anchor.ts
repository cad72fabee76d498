/** The page element of a message that the person sent, for going back to it. */
export const anchorOf = (messageId: string) => `msg-${messageId}`
