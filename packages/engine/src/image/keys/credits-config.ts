/** The cloud's service that pays model calls with the person's credits. */
export interface CreditsConfig {
  url: string
  /** The cloud's publishable key. */
  apikey?: string
  /** Names the application and its version. */
  client?: string
  /** Of the signed-in account; none when signed out. It fails when the account cannot be reached. */
  accessToken(): Promise<string | null | undefined> | string | null | undefined
}
