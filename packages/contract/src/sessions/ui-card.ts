/** An interactive card that an agent made for the chat. */
export interface UiCard {
  title: string
  /** HTML of the card's body. */
  html: string
  css?: string
  js?: string
  /** Initial height in pixels. */
  height?: number
}

/** The only hosts from which a card may load scripts. The first one also serves fonts. */
export const UI_CARD_SCRIPT_HOSTS = [
  'https://cdn.jsdelivr.net',
  'https://cdnjs.cloudflare.com',
  'https://unpkg.com',
] as const
