import { type ConversationKind, type Fields, fields } from '@pelmoria/contract'

/** What the application says of one call of its own tools. In a team room each of them asks. */
export interface OwnCall {
  /** The approval modes in which it runs unasked: in every one, from "auto" on, in "all" alone, or in none. */
  unasked: 'always' | 'auto' | 'all' | 'never'
  /** It runs unasked in work that another agent has sent, too. */
  network?: true
  /** Checks may make it. They only look around and propose. */
  check?: true
  /** Whether it could carry the person's data to strangers. If missing, only what runs unasked "always" could not. */
  sends?: boolean
  /** Its answer may hold what others wrote. */
  readsOthers?: true
  /** The files that leave the PC with it. */
  attaches?: unknown
  /** It changes what only the person's own turn may change. */
  changes?: 'modes' | 'automations'
  /** It acts on a web page. Consent covers the page's site, which the card names with this verb. */
  onSite?: string
  /** The call in one line, for its card and the steps in the chat. */
  line?: string | ((input: unknown) => string)
  /** What its card says below that line. */
  more?(input: unknown, place: CardPlace): (string | null)[]
  /** The whole card instead. */
  card?(input: unknown, place: CardPlace): string
}

export interface CardPlace {
  cwd: string
  /** When the turn began that answers a room's request; none outside such a turn. */
  roomTurnSince?: number
}

/** What an image run would cost, from the image service. */
export interface ImageEstimate {
  usd: number
  summary: string
  /** It passes a spending limit. */
  overCap?: boolean
  /** The graph runs code that an AI wrote. */
  code?: boolean
  /** The call was allowed as it was priced: what the card says may be spent, once. */
  allowed?(): void
}

interface CallContext {
  kind?: ConversationKind
  /** The price of an image run; without it the run asks. */
  estimate?: ImageEstimate | null
}

/** The tools of one server by name; "*" stands for all others. */
export type ServerTools = Record<
  string,
  OwnCall | ((input: Fields, context: CallContext & { tool: string }) => OwnCall)
>

/** The application's own tools, as each area declares them beside its tool server. */
export class OwnTools {
  private readonly servers = new Map<string, ServerTools>()

  add(server: string, tools: ServerTools): void {
    this.servers.set(server, tools)
  }

  /** Null for the tool of an agent program or of an added server. One of ours that nobody has declared asks. */
  find(tool: string, input: unknown, context: CallContext = {}): OwnCall | null {
    const [, server = '', name = ''] = /^mcp__(.+?)__(.+)$/s.exec(tool) ?? []
    const tools = this.servers.get(server) ?? {}
    const declared = Object.hasOwn(tools, name) ? tools[name] : tools['*']
    if (!declared) return server.startsWith('pelmoria-') ? { unasked: 'never' } : null
    return typeof declared === 'function' ? declared(fields(input), { ...context, tool: name }) : declared
  }
}
