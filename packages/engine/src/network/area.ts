import type { Area } from '../area'
import type { Core } from '../core'
import { NETWORK_TOOLS } from './declared-tools'
import { networkMethods } from './methods'
import { NETWORK_SERVER, NetworkDaemon, type NetworkPlaces, networkMcpServers } from './network-daemon'
import { type DeliveryDeps, NetworkDelivery } from './network-delivery'
import { type TeamGate, teamGateOf } from './team-gate'

/** The team network, which agents may reach only through the application. */
export const networkArea = ({ log }: Core, places: NetworkPlaces) => {
  const daemon = new NetworkDaemon(places)
  const server = () => networkMcpServers(places.bin, places.home)?.[NETWORK_SERVER]
  return {
    daemon,
    teamGate: teamGateOf(daemon),
    methods: [networkMethods(daemon, log)],
    toolServers: [
      { name: NETWORK_SERVER, tools: NETWORK_TOOLS, available: () => server() !== undefined, server },
    ],
    stop: () => daemon.stop(),
  } satisfies Area & { daemon: NetworkDaemon; teamGate: TeamGate }
}

/** Delivers teammates' messages to the conversations. Call `refresh` after a change of `hidden` or `excluded`. */
export const deliveryArea = ({ clock, log }: Core, needs: Omit<DeliveryDeps, keyof Core>) => {
  const delivery = new NetworkDelivery({ clock, log, ...needs })
  return {
    refresh: () => delivery.refresh(),
    start: () => delivery.start(),
    stop: () => delivery.stop(),
  } satisfies Area & { refresh(): void }
}
