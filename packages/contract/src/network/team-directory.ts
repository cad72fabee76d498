import { type Fields, fields, finite, records, text, texts } from '../common'

export interface DirectoryMachine {
  /** The computer's endpoint; without one, its person and name. */
  id: string
  person: string
  machine: string
  isMe: boolean
  online: boolean
  lastSeen: number | null
  link: string | null
  rttMs: number | null
}

export interface DirectorySession {
  address: string
  person: string
  machine: string
  isMe: boolean
  agent?: string
  name?: string
  /** "busy", "waiting", "idle", "live" or "offline". */
  status?: string
  cwd?: string
  repo?: string
  branch?: string
  since?: number
  doing?: string
  tier?: string
}

/** The team's members, as the daemon reports them. Teammates wrote the texts: clean them before showing them. */
export interface TeamDirectory {
  /** Null when this PC belongs to no team. */
  team: string | null
  person: string | null
  machine: string | null
  features: string[]
  machines: DirectoryMachine[]
  sessions: DirectorySession[]
}

/** Parses the daemon's reply to "who" with `all`. Skips entries that do not name their person and computer. */
export const parseTeamDirectory = (value: unknown): TeamDirectory => {
  const who = fields(value)
  return {
    team: text(who.team) ?? null,
    person: text(who.person) ?? null,
    machine: text(who.machine) ?? null,
    features: texts(who.features),
    machines: records(who.machines).flatMap(machineOf),
    sessions: records(who.sessions).flatMap(sessionOf),
  }
}

const machineOf = ({ person, machine, ...entry }: Fields): DirectoryMachine[] => {
  if (typeof person !== 'string' || typeof machine !== 'string') return []
  return [
    {
      id: text(entry.endpoint) ?? `${person}/${machine}`,
      person,
      machine,
      isMe: entry.is_me === true,
      online: entry.online === true,
      lastSeen: finite(entry.last_seen) ?? null,
      link: text(entry.link) ?? null,
      rttMs: finite(entry.rtt_ms) ?? null,
    },
  ]
}

const sessionOf = ({ address, person, machine, ...entry }: Fields): DirectorySession[] => {
  if (typeof address !== 'string' || typeof person !== 'string' || typeof machine !== 'string') return []
  return [
    {
      address,
      person,
      machine,
      isMe: entry.is_me === true,
      agent: text(entry.agent),
      name: text(entry.name),
      status: text(entry.status),
      cwd: text(entry.cwd),
      repo: text(entry.repo),
      branch: text(entry.branch),
      since: finite(entry.since),
      doing: text(entry.doing),
      tier: text(entry.tier),
    },
  ]
}
