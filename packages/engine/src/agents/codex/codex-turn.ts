import { Turn } from '../turns'

export class CodexTurn extends Turn {
  /** The turn's id in Codex, once it has accepted the turn. */
  id: string | undefined
  /** Whether the service has accepted the message, so that the agent works on it. */
  accepted = false
  /** Whether the turn is being stopped because a file change took too long. */
  stalled = false
  /** The agent's question, if the turn is being stopped because Codex waits for the answer. */
  question = ''

  /** The message in Codex's format. */
  get input(): object[] {
    return [
      ...(this.text ? [{ type: 'text', text: this.text }] : []),
      ...this.images.map(({ mediaType, data }) => ({
        type: 'image',
        url: `data:${mediaType};base64,${data}`,
      })),
    ]
  }
}
