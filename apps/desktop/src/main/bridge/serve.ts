import type { Channel, Channels } from '@pelmoria/contract'
import type { AppWindow, DesktopPlatform, Sender } from '../platform'

/** The part of the platform on which channels are registered. */
export type Ipc = Pick<DesktopPlatform, 'handle' | 'on'>

/** Who may use a channel, and what other senders get. */
interface SenderRule<Answer> {
  /** The trusted window or windows, read again for each message. */
  from: (() => AppWindow | null | readonly AppWindow[]) | 'any page'
  /**
   * The reply to a request from an untrusted sender; by default the error "unauthorized". Messages from such senders
   * are dropped.
   */
  refused?(): Answer
}

type Run<Answer> = (sender: Sender, ...args: unknown[]) => Answer | Promise<Answer>

/** A function, or a record whose sender rule overrides the group's. */
type Handler<Answer> = Run<Answer> | (Partial<SenderRule<Answer>> & { run: Run<Answer> })

/** One handler for each request and each message of a group. */
type Handlers<Group> = {
  [M in keyof Group as Channels<Group>[M][0] extends 'push' ? never : M]: Group[M] extends (
    ...args: never[]
  ) => infer Answer
    ? Handler<Awaited<Answer>>
    : never
}

/** The arguments that a push channel's listener gets. */
type Payload<Member> = Member extends (listener: (...payload: infer P) => void) => () => void ? P : never

/** Whether the sender is the top frame of one of these windows, and that window still lives. */
export const fromTopFrameOf = (sender: Sender, windows: AppWindow | null | readonly AppWindow[]): boolean =>
  sender.trustedBy(...[windows].flat())

/** Registers the handlers of a group of channels. Arguments come from a page, so each handler checks its own. */
export function serve<Group>(
  ipc: Ipc,
  channels: Channels<Group>,
  rule: SenderRule<unknown>,
  handlers: NoInfer<Handlers<Group>>,
): void {
  for (const [member, handler] of Object.entries(handlers as Record<string, Handler<unknown>>)) {
    const [kind, name]: Channel = channels[member as keyof Group]
    const own = typeof handler === 'function' ? { run: handler } : handler
    const { from = rule.from, refused = rule.refused ?? unauthorized, run } = own
    const trusts = (sender: Sender) => from === 'any page' || fromTopFrameOf(sender, from())
    if (kind === 'request') {
      ipc.handle(name, (sender, ...args) => (trusts(sender) ? run(sender, ...args) : refused()))
    } else {
      ipc.on(name, (sender, ...args) => (trusts(sender) ? run(sender, ...args) : undefined))
    }
  }
}

/**
 * Sends a push message to the pages of these windows. Never throws: the engine delivers its events through it, and a
 * closed window must not disturb the engine.
 */
export function push<Group, M extends keyof Group>(
  to: AppWindow | null | readonly AppWindow[],
  channels: Channels<Group>,
  member: M,
  ...payload: Payload<Group[M]>
): void {
  const [, name] = channels[member]
  for (const window of [to].flat()) {
    try {
      window?.send(name, ...payload)
    } catch (error) {
      console.error(`[pelmoria] a push on ${name} failed:`, error)
    }
  }
}

const unauthorized = (): never => {
  throw new Error('unauthorized')
}
