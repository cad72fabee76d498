/*
 * Turns the parsed team directory into the view that the interface shows. Each computer gathers
 * its own sessions, from which the app sessions are split off: they are not listed, but decide
 * whether the computer takes work and what its label is. The remaining sessions are cleaned,
 * sorted and divided into current and offline ones. Finally the computers are sorted, with this
 * one first.
 */
import type { DirectoryMachine, DirectorySession, NetworkComputer, TeamDirectory } from '@pelmoria/contract'
import { APP_AGENT, peerAddress } from './addresses'
import { clean, leaf } from './clean'
import { pcLabelOf, sameAsHost } from './pc-label'

/**
 * Statuses in display order; one that is not listed here ranks after them all.
 */
const ORDER = ['busy', 'waiting', 'idle', 'live']
const OFFLINE_MAX = 30

interface SessionEntry {
  address: string
  name: string
  agent: string
  folder: string
  repo: string | null
  branch: string | null
  status: string
  since: number | null
  doing: string | null
  tier: string
}

interface MachineEntry extends NetworkComputer, Pick<DirectoryMachine, 'link' | 'rttMs' | 'lastSeen'> {
  /** Whether it is this computer. */
  here: boolean
  sessions: SessionEntry[]
  /** Only the newest offline sessions. `offlineCount` counts all offline sessions. */
  offline: SessionEntry[]
  offlineCount: number
}

interface NetworkView {
  state: 'ok' | 'no-team'
  team: string | null
  me: { person: string; machine: string } | null
  machines: MachineEntry[]
}

/** The team's computers with their sessions, cleaned and sorted. */
export const networkView = (directory: TeamDirectory): NetworkView => {
  const { team, person, machine } = directory
  const me =
    person === null || machine === null ? null : { person: clean(person, 40), machine: clean(machine, 40) }
  // Without a team there are no computers to show, but the person's own identity is still
  // returned.
  if (team === null) return { state: 'no-team', team, me, machines: [] }
  const machines = directory.machines.map((entry) => machineEntry(entry, directory)).sort(nearestFirst)
  return { state: 'ok', team: clean(team, 40), me, machines }
}

const isOffline = ({ status }: { status?: string }): boolean => status === 'offline'

const machineEntry = (entry: DirectoryMachine, directory: TeamDirectory): MachineEntry => {
  const { person, machine, isMe: here } = entry
  const mine = person === directory.person
  // This computer counts as online whatever the directory says.
  const online = here || entry.online
  // A session marked as this computer's own is accepted only under the entry for this computer,
  // even if another entry has the same person and machine names.
  const all = directory.sessions.filter(
    (session) => session.person === person && session.machine === machine && (here || !session.isMe),
  )
  const apps = all.filter(({ agent }) => agent === APP_AGENT)
  // The person's own terminal mailbox on this computer is not a conversation, so it is left out.
  const isOwnTerminal = ({ address }: DirectorySession) =>
    mine && machine === directory.machine && peerAddress(address) === `${person}/terminal`
  // The status is overwritten before sorting, so a computer that went offline shows no stale busy
  // session. A missing start time counts as 0 and sorts last.
  const sessions = all
    .filter((session) => session.agent !== APP_AGENT && !isOwnTerminal(session))
    .map((session) => sessionEntry(online ? session : { ...session, status: 'offline' }))
    .sort((a, b) => (b.since ?? 0) - (a.since ?? 0))
  // Taken before the cut to OFFLINE_MAX: with 45 offline sessions the list holds the newest 30 and
  // the count stays 45.
  const offline = sessions.filter(isOffline)
  // The sort by rank is stable, so sessions of equal status stay newest first. For takesWork,
  // every is true on an empty list, so a computer without the app takes no work.
  return {
    id: clean(entry.id, 80),
    person: clean(person, 40),
    machine: clean(machine, 40),
    here,
    mine,
    online,
    link: here ? null : entry.link,
    rttMs: here ? null : entry.rttMs,
    lastSeen: entry.lastSeen,
    sessions: sessions.filter((session) => !isOffline(session)).sort((a, b) => rank(a) - rank(b)),
    offline: offline.slice(0, OFFLINE_MAX),
    offlineCount: offline.length,
    takesWork: online && !here && !apps.every(isOffline),
    label: labelOf(apps, machine),
  }
}

/** The computer's label, preferably from an application that is online. Null if it only repeats the host name. */
const labelOf = (apps: DirectorySession[], machine: string): string | null => {
  const named = apps.filter(({ doing }) => pcLabelOf(doing) !== null)
  // Falls back to the first offline app with a label, so a computer keeps its name while its app
  // is closed.
  const label = pcLabelOf((named.findLast((app) => !isOffline(app)) ?? named[0])?.doing)
  return label !== null && sameAsHost(label, machine) ? null : label
}

const sessionEntry = ({ address, ...session }: DirectorySession): SessionEntry => ({
  address: clean(address, 120),
  name: clean(session.name ?? peerAddress(address).split('/')[1] ?? address, 40),
  agent: clean(session.agent ?? '', 20),
  folder: clean(leaf(session.cwd ?? ''), 60),
  repo: clean(session.repo ?? '', 60) || null,
  branch: clean(session.branch ?? '', 60) || null,
  status: clean(session.status ?? '', 20) || 'live',
  since: session.since ?? null,
  doing: clean(session.doing ?? '', 160) || null,
  tier: clean(session.tier ?? 'none', 10),
})

const rank = ({ status }: SessionEntry): number =>
  ORDER.includes(status) ? ORDER.indexOf(status) : ORDER.length

/**
 * A difference of 0 falls through to the next criterion; person and machine names settle the rest.
 */
const nearestFirst = (a: MachineEntry, b: MachineEntry): number =>
  Number(b.here) - Number(a.here) ||
  Number(b.mine) - Number(a.mine) ||
  Number(b.online) - Number(a.online) ||
  a.person.localeCompare(b.person) ||
  a.machine.localeCompare(b.machine)
