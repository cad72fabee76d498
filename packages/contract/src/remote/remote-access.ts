export type RelayState = 'off' | 'connecting' | 'online' | 'error'

/** A phone or another PC that may control this one. */
export interface RemoteDevice {
  id: string
  label: string
  pairedAt: number
  lastSeenAt: number | null
  connected: boolean
}

export interface RemoteStatus {
  /** Remote access is enabled on this PC, and the person is signed in. */
  enabled: boolean
  relay: RelayState
  devices: RemoteDevice[]
  /** Pairing requests that wait for the person; missing when there are none. */
  pairings?: PairingRequest[]
  /** The data folder was copied from another PC, so the devices are still paired with that PC. */
  pairAgain?: boolean
}

export const OFF: RemoteStatus = { enabled: false, relay: 'off', devices: [] }

/** A device wants to pair. It shows the same six digits as `code`. */
export interface PairingRequest {
  id: string
  label: string
  code: string
  expiresAt: number
}
