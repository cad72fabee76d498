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

/** Another computer of the team, as the message box offers it after "@". */
export interface NetworkComputer {
  id: string
  machine: string
  person: string
  /** It belongs to the person at this PC. */
  mine: boolean
  online: boolean
  takesWork: boolean
  /** The name that its person gave it. */
  label: string | null
}

export interface NetworkMethods {
  'network.computers': (p: object) => { computers: NetworkComputer[] }
  'network.status': (p: object) => NetworkStatus
}
