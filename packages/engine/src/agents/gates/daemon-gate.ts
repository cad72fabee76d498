import { fields, texts } from '@pelmoria/contract'
import { bounded } from '../../core'
import type { GateRefusal } from '../launch'
import type { Environment } from '../search-path'
import { geminiHomeOf } from './agent-homes'
import { CODEX_GATE_COPY, GEMINI_GATE_COPY } from './texts'
import { wiringFault } from './wiring'

const GATE_MS = 3000
const START_MS = 15_000
/** The longest time that the gate can take: five calls, one start, and a second to spare. */
export const DAEMON_GATE_MS = 5 * GATE_MS + START_MS + 1000

/** One connection to the local team-network daemon. */
export interface DaemonLink {
  call(operation: string, fields: object): Promise<unknown>
  close(): void
}

export interface DaemonGateOptions {
  /** The agent to check; Codex by default. */
  agent?: 'gemini'
  codexHome: string
  /** The folder in which the agent works. */
  cwd?: string
  /** The agent's environment. */
  env?: Environment
  platform?: NodeJS.Platform
  /** Starts the daemon if it does not answer. */
  start?(): Promise<unknown>
  /** Time limit for each call to the daemon. */
  ms?: number
  startMs?: number
}

/**
 * Refuses an agent whose own settings connect it to the team network without the application. Returns null if the agent
 * may run, also where no daemon is installed. Never rejects.
 */
export const daemonGate = async (
  newLink: (() => DaemonLink | null) | undefined,
  options: DaemonGateOptions,
): Promise<GateRefusal | null> => {
  const { agent = 'codex', codexHome, cwd, env = process.env, platform = process.platform } = options
  const { ms = GATE_MS } = options
  const copy = agent === 'gemini' ? GEMINI_GATE_COPY : CODEX_GATE_COPY
  const first = newLink?.()
  if (!newLink || !first) return null

  const daemon = await connect(first, newLink, options).catch(() => null)
  if (!daemon) return { state: 'missing', note: copy.daemonDown }
  const { link, features } = daemon
  try {
    if (!features.includes('host-agents')) return { state: 'old', note: copy.restart }

    const geminiHome = geminiHomeOf(env, platform)
    const homes = { codex_home: codexHome, gemini_home: geminiHome }
    /** Asks the daemon how the agents' configuration files connect them to the team network. */
    const findWiringFault = async () => {
      const answer = await bounded(link.call('wiring', { ...homes, ...(cwd && { cwd }) }), { ms })
      return wiringFault(answer, agent, { codexHome, geminiHome, env, platform })
    }
    const prune = () => bounded(link.call('prune_stale', homes), { ms })

    let fault = await findWiringFault()
    if (fault?.foreign && features.includes('prune-stale')) {
      fault = await prune()
        .then(findWiringFault)
        .catch(() => fault)
    }
    return fault?.refusal ?? null
  } catch {
    return { state: 'missing', note: copy.wiringFailed }
  } finally {
    link.close()
  }
}

interface ConnectedDaemon {
  link: DaemonLink
  features: string[]
}

/** Connects to the daemon and reads its capabilities. Starts it if it does not answer. */
const connect = async (
  first: DaemonLink,
  newLink: () => DaemonLink | null,
  { start, ms = GATE_MS, startMs = START_MS }: DaemonGateOptions,
): Promise<ConnectedDaemon> => {
  try {
    return await readFeatures(first, ms)
  } catch (error) {
    if (!start) throw error
    await bounded(start(), { ms: startMs })
    const second = newLink()
    if (!second) throw error
    return readFeatures(second, ms)
  }
}

const readFeatures = async (link: DaemonLink, ms: number): Promise<ConnectedDaemon> => {
  try {
    const answer = await bounded(link.call('who', {}), { ms })
    return { link, features: texts(fields(answer).features) }
  } catch (error) {
    link.close()
    throw error
  }
}
