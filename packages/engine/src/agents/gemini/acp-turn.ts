import { Turn } from '../turns'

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
