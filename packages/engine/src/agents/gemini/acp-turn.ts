import { basename } from 'node:path'
import { type Fields, text } from '@pelmoria/contract'
import { Turn } from '../turns'

export class AcpTurn extends Turn {
  /** The agent has the message and works on it. */
  prompting = false

  /** Files that the person has attached to the message. */
  private attached: readonly string[] = []

  /** The program runs it by itself, unless other words stand before it. */
  get isCommand(): boolean {
    return /^\s*[/$]/.test(this.text)
  }

  /** It holds nothing that a service could refuse by itself, as it does a broken picture or far too long a text. */
  get isPlain(): boolean {
    return this.images.length === 0 && this.attached.length === 0 && !this.isLong
  }

  /**
   * The message as the agent takes it. The `gemini` program reads no file outside the folder but those linked here, which it
   * does in ways of its own (0.59 to 0.72).
   */
  prompt(takesImages: boolean, attached: readonly string[] = [], introduction = ''): object[] {
    this.attached = attached
    const images = takesImages ? this.images : []
    return [
      ...(introduction ? [{ type: 'text', text: introduction }] : []),
      // The program puts the linked paths right behind it, where they would spoil the path in the last line.
      ...(this.text ? [{ type: 'text', text: attached.length > 0 ? `${this.text}\n` : this.text }] : []),
      // It takes the address as a plain path.
      ...attached.map((path) => ({ type: 'resource_link', name: basename(path), uri: `file://${path}` })),
      ...images.map(({ mediaType, data }, index) =>
        attached.length === 0
          ? { type: 'image', mimeType: mediaType, data }
          : // Beside links it would drop plain pictures.
            { type: 'resource', resource: { uri: ` image-${index + 1}`, mimeType: mediaType, blob: data } },
      ),
    ]
  }

  /** The program asks whether it may read a file that it was given. */
  asksForAttached({ toolCallId }: Fields): boolean {
    const id = text(toolCallId) ?? ''
    return this.attached.some((path) => id.startsWith(`resolve-prompt-${path}-`))
  }
}
