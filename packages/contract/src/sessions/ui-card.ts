/** An interactive card that an agent made for the chat. */
export interface UiCard {
  title: string
  /** The body's markup. */
  html: string
  css?: string
  js?: string
  /** The height that it begins with, in pixels. */
  height?: number
}

/** Where a card's page may load scripts from, and nothing else. The first also has fonts. */
export const UI_CARD_SCRIPT_HOSTS = [
  'https://cdn.jsdelivr.net',
  'https://cdnjs.cloudflare.com',
  'https://unpkg.com',
] as const
