/** The team network and this PC's place in it. */
interface NetworkStatus {
  /** This PC has the network's daemon. */
  installed: boolean
  running: boolean
  team: string | null
  /** The person's name there. */
  me: string | null
  machines: number
  sessions: number
  features: string[]
}

export interface NetworkMethods {
  'network.status': (p: object) => NetworkStatus
}
