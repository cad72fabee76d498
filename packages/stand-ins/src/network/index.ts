import { createRequire } from 'node:module'

/** A teammate's simulated computer. It answers work and messages automatically. */
interface NetworkPeer {
  person: string
  machine: string
  online?: boolean
  /** The computer runs the application's mailbox. True by default. */
  app?: boolean
  label?: string
  account?: string
  /** Entries of the team directory, with name, cwd, status, doing and so on. */
  sessions?: object[]
  /**
   * How the computer answers work and messages: `answer` is the text, `reply` the reported status of the work, `after`
   * the delay in milliseconds.
   */
  reply?: string
  answer?: string
  after?: number
}

/** Read again for every request, so tests can change them at any time. */
export interface NetworkSettings {
  /** "" for no team. */
  team?: string
  person?: string
  machine?: string
  account?: string
  features?: string[]
  wiring?: { unreadable: string[]; entries: object[] }
  /** Error texts by operation. "silent" means no reply at all. */
  fail?: Record<string, string>
  /** Complete replies by operation, which replace the normal ones. */
  answers?: Record<string, object>
  /** Writes an invalid line and a reply to no request before each reply. */
  noise?: boolean
  peers?: NetworkPeer[]
  /** If set, the program for remote agents does not start, and reports this error. */
  centralError?: string
  /** Fields of every remote agent. */
  agent?: { online?: boolean; status?: object }
  /** The name of the agent that uses the next pairing code. */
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
  /** Sends one request, as over the socket. "dev.put" takes {to, from, body, sent_at, account, message_id}. */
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

/**
 * The path of the stand-in for the team network's program. Windows cannot start it. `serve` runs the same inside this
 * process, on every system.
 */
export const NETWORK_PROGRAM = require.resolve('@pelmoria/stand-ins/network-program')

export const { serve, changeSettings }: NetworkProgram = require(NETWORK_PROGRAM)
