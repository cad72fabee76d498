/** Removes the spaces and invisible characters that surround a key copied from a page or a chat. */
export const bareKey = (given: string): string => given.replace(/^[\s\p{Cf}]+|[\s\p{Cf}]+$/gu, '')
