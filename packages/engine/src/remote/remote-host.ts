import type { AuthStatus, EngineEvent, PcRecord, RemoteStatus } from '@pelmoria/contract'

/** What the cloud reports about the account's main PC. */
export interface MainPc {
  isMain: boolean
  /** The repositories that the main PC holds, as lower-case "owner/name". */
  mainProjects: string[]
}

/** The cloud side of the application, as the engine sees it. The desktop shell builds it. */
export interface RemoteHost {
  /** Called once, when the engine is built. */
  attach(emit: (event: EngineEvent) => void, log?: (kind: string, detail: object) => void): void
  authStatus(): AuthStatus
  signIn(): Promise<AuthStatus>
  signOut(): Promise<AuthStatus>
  /** A token that is valid for at least another minute; null when signed out or offline. */
  accessToken(): Promise<string | null>
  pc(): PcRecord
  rename(name: string): Promise<PcRecord>
  setMain(): Promise<PcRecord>
  /** Null when signed out, and until the cloud has answered. */
  mainPc(): MainPc | null
  status(): RemoteStatus
  setEnabled(enabled: boolean): Promise<RemoteStatus>
  revoke(id: string): Promise<RemoteStatus>
  /** Returns false when there is no open request with that id. */
  answerPairing(id: string, allow: boolean): boolean
}
