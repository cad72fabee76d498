/*
 * Turns the daemon's team directory into office rooms and keeps the latest result. `refresh`
 * fetches the directory, `teamRooms` makes one room for each computer but the own, and `groupsOn`
 * sorts that computer's sessions into groups, from which `tablesOf` builds the tables. Readers
 * take `current`, which changes just when a refresh succeeds or fails.
 */
import {
  addToGroup,
  type DirectoryMachine,
  type OfficeRoom,
  type OfficeSeat,
  type TeamDirectory,
} from '@pelmoria/contract'
import { APP_AGENT, clean, leaf, type NetworkDaemon } from '../network'
import { tablesOf } from './seats'

const NAME_LENGTH = 40
const TABLE_ID_LENGTH = 60

interface TeamSnapshot {
  team: string | null
  me: { person: string; machine: string } | null
  rooms: OfficeRoom[]
}

const NO_TEAM: TeamSnapshot = { team: null, me: null, rooms: [] }

/** The rooms of the team's other computers, as last reported by the daemon. */
export class TeamReader {
  private snapshot = NO_TEAM

  constructor(private readonly daemon: Pick<NetworkDaemon, 'installed' | 'directory'>) {}

  get current(): TeamSnapshot {
    return this.snapshot
  }

  /** Reads the team directory again. If that fails, the last known rooms stay, marked as "connecting". */
  async refresh(now: number): Promise<void> {
    // Without an installed daemon the snapshot stays as it is, and this does not count as a
    // failure.
    if (!this.daemon.installed) return
    try {
      this.snapshot = teamRooms(await this.daemon.directory(), now)
    } catch (error) {
      // Rooms that were `off` become `connecting` as well. Their tables and `lastSeen` are kept.
      // Before the first success there are no rooms to mark.
      const rooms = this.snapshot.rooms.map((room): OfficeRoom => ({ ...room, state: 'connecting' }))
      this.snapshot = { ...this.snapshot, rooms }
      // The snapshot is already updated at this point; the caller still learns of the failure.
      throw error
    }
  }
}

const cleanName = (text: string | null) => clean(text ?? '', NAME_LENGTH)

export const teamRooms = (directory: TeamDirectory, now: number): TeamSnapshot => {
  const me = { person: cleanName(directory.person), machine: cleanName(directory.machine) }
  // The own name is kept even when the computer belongs to no team.
  if (!directory.team) return { ...NO_TEAM, me }
  const rooms = directory.machines
    .filter(({ isMe }) => !isMe)
    .map(
      (pc): OfficeRoom => ({
        id: pc.id,
        person: cleanName(pc.person),
        machine: cleanName(pc.machine),
        mine: false,
        state: pc.online ? 'on' : 'off',
        lastSeen: pc.online ? null : pc.lastSeen,
        tables: pc.online ? tablesOf(groupsOn(pc, directory), now) : [],
      }),
    )
    .sort(
      (a, b) =>
        Number(b.state === 'on') - Number(a.state === 'on') ||
        a.person.localeCompare(b.person) ||
        a.machine.localeCompare(b.machine),
    )
  return { team: cleanName(directory.team), me, rooms }
}

/**
 * Groups a computer's sessions by repository or folder. Leaves out the application's own mailbox, to which no
 * conversation belongs.
 */
const groupsOn = (pc: DirectoryMachine, { sessions }: TeamDirectory) => {
  const groups = new Map<string, OfficeSeat[]>()
  for (const { isMe, person, machine, agent, status, repo, cwd = '', since = 0 } of sessions) {
    // Compares the raw names, as cleaned and shortened ones could make two computers look alike.
    if (isMe || person !== pc.person || machine !== pc.machine) continue
    if (status === 'offline' || agent === APP_AGENT) continue
    const id = clean(repo || leaf(cwd), TABLE_ID_LENGTH)
    const state = status === 'busy' ? 'working' : 'idle'
    // A session without `since` counts as last used at 0. If idle, it is then not from today, so
    // it adds to `more` instead of taking a seat.
    const seat: OfficeSeat = { key: null, title: null, state, helper: null, ask: null, updatedAt: since }
    addToGroup(groups, id, seat)
  }
  return [...groups].map(([id, seats]) => ({ id, name: leaf(id), seats, hidden: false }))
}
