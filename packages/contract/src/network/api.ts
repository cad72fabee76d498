/** State of the team network on this PC. */
interface NetworkStatus {
  /** The network's daemon is installed on this PC. */
  installed: boolean
  running: boolean
  team: string | null
  /** The person's name in the network. */
  me: string | null
  machines: number
  sessions: number
  features: string[]
}

/** Another computer of the team, as the message box suggests it after "@". */
export interface NetworkComputer {
  id: string
  machine: string
  person: string
  /** The computer belongs to the person at this PC. */
  mine: boolean
  online: boolean
  takesWork: boolean
  /** The name that the owner gave the computer. */
  label: string | null
}

export interface NetworkMethods {
  'network.computers': (p: object) => { computers: NetworkComputer[] }
  'network.status': (p: object) => NetworkStatus
}
