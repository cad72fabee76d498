import { basename } from 'node:path'
import { type Fields, text } from '@pelmoria/contract'
import { Turn } from '../turns'

export class AcpTurn extends Turn {
  /** Whether the message was sent to the agent. */
  isSent = false

  /** Paths of the files that the person has attached to the message. */
  private attached: readonly string[] = []

  /** Whether the message is a command for the program, which recognises it only without other text in front. */
  get isCommand(): boolean {
    return /^\s*[/$]/.test(this.text)
  }

  /**
   * Whether the message contains nothing that a service could refuse, such as a damaged picture or a very long text.
   */
  get isPlain(): boolean {
    return this.images.length === 0 && this.attached.length === 0 && !this.isLong
  }

  /**
   * The message in the program's format. `gemini` (0.59 to 0.72) reads files outside the folder only if they are linked
   * here, and it handles links in unusual ways.
   */
  prompt(takesImages: boolean, attached: readonly string[] = [], introduction = ''): object[] {
    this.attached = attached
    const images = takesImages ? this.images : []
    return [
      ...(introduction ? [{ type: 'text', text: introduction }] : []),
      // The program puts the linked paths directly after the text. Without the line break they would run into a path at
      // its end.
      ...(this.text ? [{ type: 'text', text: attached.length > 0 ? `${this.text}\n` : this.text }] : []),
      // The program takes everything after "file://" literally as the path, so nothing is encoded.
      ...attached.map((path) => ({ type: 'resource_link', name: basename(path), uri: `file://${path}` })),
      ...images.map(({ mediaType, data }, index) =>
        attached.length === 0
          ? { type: 'image', mimeType: mediaType, data }
          : // When there are links, the program drops pictures of type "image".
            { type: 'resource', resource: { uri: ` image-${index + 1}`, mimeType: mediaType, blob: data } },
      ),
    ]
  }

  /** Whether the program asks to read a file that is attached to this message. */
  asksForAttached({ toolCallId }: Fields): boolean {
    const id = text(toolCallId) ?? ''
    return this.attached.some((path) => id.startsWith(`resolve-prompt-${path}-`))
  }
}
