import type { AuthStatus, GithubDeviceCode, GithubTeamStatus, PcRecord } from './account'
import type { PairingRequest, RemoteDevice, RemoteStatus } from './remote-access'

export interface RemoteMethods {
  'auth.status': (p: object) => AuthStatus
  /**
   * Opens the person's browser and waits until they have signed in. Without a configured cloud, it returns "signed out"
   * at once.
   */
  'auth.signIn': (p: object) => AuthStatus
  'auth.signOut': (p: object) => AuthStatus
  'pcs.me': (p: object) => PcRecord
  'pcs.rename': (p: { name: string }) => PcRecord
  'pcs.setMain': (p: object) => PcRecord
  'remote.status': (p: object) => RemoteStatus
  'remote.setEnabled': (p: { enabled: boolean }) => RemoteStatus
  'remote.devices': (p: object) => { devices: RemoteDevice[] }
  'remote.revoke': (p: { id: string }) => RemoteStatus
  /** `ok` is false when no such request is waiting. */
  'remote.answerPairing': (p: { id: string; allow: boolean }) => { ok: boolean }
}

export interface GithubTeamMethods {
  'github.team.status': (p: object) => GithubTeamStatus
  /** Starts a sign-in and returns its code. "github.changed" follows when the sign-in has ended. */
  'github.team.connect': (p: object) => GithubDeviceCode
  'github.team.disconnect': (p: object) => { ok: true }
}

export interface RemoteEvents {
  'auth.changed': { status: AuthStatus }
  'remote.changed': { status: RemoteStatus }
  'remote.pairing': { request: PairingRequest }
  'remote.pairing.closed': { id: string }
}
