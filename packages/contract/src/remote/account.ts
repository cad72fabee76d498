/** The login of the cloud account. */
export type AuthStatus =
  { signedIn: true; email: string | null; userId: string } | { signedIn: false; email: null; userId: null }

export const SIGNED_OUT: AuthStatus = { signedIn: false, email: null, userId: null }

export const SIGN_IN_FIRST = '먼저 pelmoria에 로그인해 주세요'

/** This PC, as the cloud account lists it. */
export interface PcRecord {
  name: string
  /** The cloud's id of this PC; null until it is registered. */
  pcId: string | null
  /** Null until the host keys are loaded, and as long as no cloud is configured. */
  relayHostId: string | null
  /** Whether this is the account's main PC. Missing while no cloud is configured, which means false. */
  isMain?: boolean
}

/** State of the GitHub login that team rooms use. The person signs in to GitHub through this application. */
export interface GithubTeamStatus {
  /** False without a client id or a token store; all other fields are then null. */
  available: boolean
  login: string | null
  pending: GithubDeviceCode | null
  /** Why the last sign-in to GitHub failed. */
  error: string | null
}

/** The code that the person enters on GitHub's page. */
export interface GithubDeviceCode {
  code: string
  url: string
}
