import path from 'node:path'
import {
  changeSettings,
  type DaemonRequest,
  NETWORK_PROGRAM,
  type NetworkComputer,
  type NetworkSettings,
  serve,
} from '@pelmoria/stand-ins/network'
import { onTestFinished } from 'vitest'
import type { NetworkPlaces } from '../src/network'
import { tempFolder } from './temp-db'

export interface TeamComputer {
  /** The value for an engine's `network`. */
  places: NetworkPlaces
  daemon: NetworkComputer
  /** The requests to all computers of the team. */
  calls: DaemonRequest[]
  set(change: NetworkSettings): void
}

/** Computers of one team with stand-in daemons, one for each settings object. They stop when the test ends. */
export const teamNetwork = async <Team extends NetworkSettings[]>(...team: Team) => {
  const homes = team.map((settings) => {
    const home = path.join(tempFolder(), 'network')
    changeSettings(home, settings)
    return home
  })
  const calls: DaemonRequest[] = []
  const { computers, close } = await serve(homes, { onCall: (request) => calls.push(request) })
  onTestFinished(async () => void (await close()))
  return homes.map((home, index) => ({
    places: { bin: NETWORK_PROGRAM, home },
    daemon: computers[index],
    calls,
    set: (change: NetworkSettings) => changeSettings(home, change),
  })) as { [Index in keyof Team]: TeamComputer }
}
