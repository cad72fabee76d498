/** The agent name of the application's own mailbox. No conversation belongs to it. */
export const APP_AGENT = 'pelmoria'

/** The part of an address that messages are sent to: "kim/shop" of "kim/shop@office-pc". */
export const peerAddress = (address: string): string => address.split('@', 1)[0]?.trim() ?? ''

/** The part of an address before the slash: "kim" of "kim/shop@office-pc". */
export const ownPerson = (address: string | null): string | null =>
  /^([^/\s]+)\/[^/\s]+$/.exec(peerAddress(address ?? ''))?.[1] ?? null
