import { type ConversationKind, type Fields, fields } from '@pelmoria/contract'

/** What we declare about one call of our own tools. In a team room each of them needs consent. */
export interface OwnCall {
  /** The approval modes in which the call needs no consent: all modes, "auto" and "all", only "all", or none. */
  unasked: 'always' | 'auto' | 'all' | 'never'
  /** The call also needs no consent when another agent of the team has sent the work. */
  network?: true
  /** Built-in checks, which may only read and propose, may use the tool. */
  check?: true
  /** Whether it could send the person's data to strangers. Default: true, unless `unasked` is "always". */
  sends?: boolean
  /** The result may contain text written by others. */
  readsOthers?: true
  /** The files that the call sends out. */
  attaches?: unknown
  /** The call changes something that only the person's own turn may change. */
  changes?: 'modes' | 'automations'
  /** The verb of a call that acts on a web page, for the approval card. Consent covers the page's site. */
  onSite?: string
  /** One line that describes the call, for the approval card and for the steps in the chat. */
  line?: string | ((input: unknown) => string)
  /** Further lines of the approval card. */
  more?(input: unknown, place: CardPlace): (string | null)[]
  /** The whole text of the approval card, instead of `line` and `more`. */
  card?(input: unknown, place: CardPlace): string
}

export interface CardPlace {
  cwd: string
  /** Start of the turn that answers a room's request; undefined in other turns. */
  roomTurnSince?: number
}

/** The estimated price of an image run. */
export interface ImageEstimate {
  usd: number
  summary: string
  /** The run would exceed a spending limit. */
  overCap?: boolean
  /** The graph runs code written by an AI. */
  code?: boolean
  /** Called when the run is allowed, so that it may spend the estimated price once. */
  allowed?(): void
}

interface CallContext {
  kind?: ConversationKind
  /** The estimated price of an image run. Without one, the run needs consent. */
  estimate?: ImageEstimate | null
}

/** The tools of one server by name; "*" is for all that are not listed. */
export type ServerTools = Record<
  string,
  OwnCall | ((input: Fields, context: CallContext & { tool: string }) => OwnCall)
>

/** What each area declares about its own tools, for the permission check. */
export class OwnTools {
  private readonly servers = new Map<string, ServerTools>()

  add(server: string, tools: ServerTools): void {
    this.servers.set(server, tools)
  }

  /**
   * Null for tools of agent programs and of added servers. A tool of ours without a declaration always needs consent.
   */
  find(tool: string, input: unknown, context: CallContext = {}): OwnCall | null {
    const [, server = '', name = ''] = /^mcp__(.+?)__(.+)$/s.exec(tool) ?? []
    const tools = this.servers.get(server) ?? {}
    const declared = Object.hasOwn(tools, name) ? tools[name] : tools['*']
    if (!declared) return server.startsWith('pelmoria-') ? { unasked: 'never' } : null
    return typeof declared === 'function' ? declared(fields(input), { ...context, tool: name }) : declared
  }
}
