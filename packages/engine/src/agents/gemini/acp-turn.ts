import { Turn } from '../turns'

/** The program runs a message that begins with "/" or "$" as its own command, and has no switch against it. */
export const notACommand = (text: string): string => (/^\s*[/$]/.test(text) ? `Message:\n${text}` : text)

export class AcpTurn extends Turn {
  /** The agent has the message and works on it. */
  prompting = false

  /** The message as the agent takes it. */
  prompt(takesImages: boolean): object[] {
    const images = takesImages ? this.images : []
    return [
      ...(this.text ? [{ type: 'text', text: this.text }] : []),
      ...images.map(({ mediaType, data }) => ({ type: 'image', mimeType: mediaType, data })),
    ]
  }
}
