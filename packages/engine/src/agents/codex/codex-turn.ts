import { Turn } from '../turns'

export class CodexTurn extends Turn {
  /** What Codex calls the turn, once it has taken it. */
  id: string | undefined
  /** The service has taken the message: the agent works on it. */
  taken = false
  /** Codex was told to stop because a change of files took too long. */
  stalled = false
  /** Codex was told to stop because it waits for the person to answer this. */
  question = ''

  /** The message as Codex takes it. */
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
