/** A key that was copied from a page or a chat, without the blanks and invisible characters that come along with it. */
export const bareKey = (given: string): string => given.replace(/^[\s\p{Cf}]+|[\s\p{Cf}]+$/gu, '')
