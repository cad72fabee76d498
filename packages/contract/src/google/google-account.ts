export const GOOGLE_LABEL_MAX = 20

/** A linked Google account. `label` is the person's name tag for it. */
export interface GoogleAccountView {
  id: string
  label: string
  email: string
}

export interface GoogleStatus {
  /** An OAuth client is available. */
  configured: boolean
  /** Oldest first. */
  accounts: GoogleAccountView[]
  /** The OAuth client in use is the one that ships with the application. */
  builtIn: boolean
  builtInAvailable: boolean
}
