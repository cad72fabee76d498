/** The cloud service that pays model calls with the person's credits. */
export interface CreditsConfig {
  url: string
  /** The cloud's publishable key. */
  apikey?: string
  /** Name and version of the application. */
  client?: string
  /** Token of the signed-in account; null when signed out. It throws when the account's server is unreachable. */
  accessToken(): Promise<string | null | undefined> | string | null | undefined
}
