export const GOOGLE_LABEL_MAX = 20

/** A linked Google account. `label` is the person's name tag for it. */
export interface GoogleAccountView {
  id: string
  label: string
  email: string
}

export interface GoogleStatus {
  /** An OAuth client is in force. */
  configured: boolean
  /** Oldest first. */
  accounts: GoogleAccountView[]
  /** The client in force is the one that came with the application. */
  builtIn: boolean
  builtInAvailable: boolean
}
