import type { DesktopPlatform, Sender } from '../desktop-platform'

type Request = Parameters<DesktopPlatform['handle']>[1]
type Message = Parameters<DesktopPlatform['on']>[1]

/** The handlers for the requests and messages of pages. */
export class ChannelTable {
  private readonly requests = new Map<string, Request>()
  private readonly messages = new Map<string, Message>()

  readonly handle = (channel: string, run: Request): void => {
    if (this.requests.has(channel)) throw new Error(`two handlers for ${channel}`)
    this.requests.set(channel, run)
  }

  readonly on = (channel: string, run: Message): void => {
    if (this.messages.has(channel)) throw new Error(`two listeners for ${channel}`)
    this.messages.set(channel, run)
  }

  async request(sender: Sender, channel: string, args: unknown[]): Promise<unknown> {
    const run = this.requests.get(channel)
    if (!run) throw new Error(`nothing answers ${channel}`)
    return run(sender, ...args)
  }

  message(sender: Sender, channel: string, args: unknown[]): void {
    const deliver = async () => this.messages.get(channel)?.(sender, ...args)
    deliver().catch((error) => console.error(`[pelmoria] a message on ${channel} failed:`, error))
  }
}
