import { createRequire } from 'node:module'

/** A teammate's computer that exists only in the settings. It answers work and messages by itself. */
interface NetworkPeer {
  person: string
  machine: string
  online?: boolean
  /** It has the application's mailbox; true unless given. */
  app?: boolean
  label?: string
  account?: string
  /** Entries of the directory: name, cwd, status, doing and so on. */
  sessions?: object[]
  /** The status of its reports, their text, and the milliseconds until they come. */
  reply?: string
  answer?: string
  after?: number
}

/** Read anew at every request. */
export interface NetworkSettings {
  /** Empty for none. */
  team?: string
  person?: string
  machine?: string
  account?: string
  features?: string[]
  wiring?: { unreadable: string[]; entries: object[] }
  /** For each operation its error text, or "silent" for no answer. */
  fail?: Record<string, string>
  /** For each operation a whole answer in place of its own. */
  answers?: Record<string, object>
  /** Writes lines that are no answers before each answer. */
  noise?: boolean
  peers?: NetworkPeer[]
  /** The dispatch central does not start, for this reason. */
  centralError?: string
  /** Fields of every dispatched agent. */
  agent?: { online?: boolean; status?: object }
  /** The name of the agent that answers the next pairing code. */
  nextAgent?: string
  reportMs?: number
  orderMs?: number
}

export interface DaemonRequest {
  id: number
  op: string
}

export interface NetworkComputer {
  readonly endpoint: string
  readonly connections: { readonly size: number }
  readonly sent: { to: string; from: string; body: string }[]
  readonly mailboxes: { key: string; address: string; hidden: boolean; doing?: string; messages: object[] }[]
  /** One request, as over the socket. "dev.put" takes {to, from, body, sent_at, account, message_id}. */
  call(op: string, fields?: object): Promise<unknown>
  hangUp(): void
}

interface NetworkProgram {
  serve(
    homes: string[],
    options?: { onCall?(request: DaemonRequest): void },
  ): Promise<{ computers: NetworkComputer[]; close(): Promise<unknown> }>
  changeSettings(home: string, change: NetworkSettings): void
}

const require = createRequire(import.meta.url)

/** The stand-in for the team network's program. Windows cannot start it; `serve` works everywhere. */
export const NETWORK_PROGRAM = require.resolve('@pelmoria/stand-ins/network-program')

export const { serve, changeSettings }: NetworkProgram = require(NETWORK_PROGRAM)
