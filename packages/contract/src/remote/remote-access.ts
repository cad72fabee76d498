export type RelayState = 'off' | 'connecting' | 'online' | 'error'

/** A phone or another PC that may drive this one. */
export interface RemoteDevice {
  id: string
  label: string
  pairedAt: number
  lastSeenAt: number | null
  connected: boolean
}

export interface RemoteStatus {
  /** Remote access is switched on for this PC and the person is signed in. */
  enabled: boolean
  relay: RelayState
  devices: RemoteDevice[]
  /** Those that wait for the person's yes or no; missing where there are none. */
  pairings?: PairingRequest[]
  /** The data folder came from another PC, with which the devices are still paired. */
  pairAgain?: boolean
}

export const OFF: RemoteStatus = { enabled: false, relay: 'off', devices: [] }

/** A device asks to be paired; it shows the same six digits as `code`. */
export interface PairingRequest {
  id: string
  label: string
  code: string
  expiresAt: number
}
