import type { Area } from '../area'
import { networkMethods } from './methods'
import { NetworkDaemon, type NetworkPlaces } from './network-daemon'
import { type TeamGate, teamGateOf } from './team-gate'

/** The team network, which agents may reach only through the application. */
export const networkArea = (places: NetworkPlaces) => {
  const daemon = new NetworkDaemon(places)
  return {
    teamGate: teamGateOf(daemon),
    methods: [networkMethods(daemon)],
    stop: () => daemon.stop(),
  } satisfies Area & { teamGate: TeamGate }
}
