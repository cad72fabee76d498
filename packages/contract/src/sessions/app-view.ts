/** The result of a tool whose server brings a view for it. The chat runs that view in a frame. */
export interface AppCard {
  server: string
  tool: string
  /** Names the view to its server. */
  resourceUri: string
  title: string
  /** What the tool was called with. */
  input: object
  result: object
  isError?: true
}

/** Where on the web a view may reach, in lists of origins. */
export interface AppCsp {
  connectDomains: string[]
  resourceDomains: string[]
  frameDomains: string[]
  baseUriDomains: string[]
}

export interface AppView {
  uri: string
  html: string
  csp: AppCsp
  /** False for a view that draws its own. */
  prefersBorder: boolean
}

const ORIGINS_MAX = 30
const LABEL = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?'
const ORIGIN = new RegExp(`^(?:https|wss)://(?:\\*\\.)?${LABEL}(?:\\.${LABEL})*(?::\\d{1,5})?$`)

/** Those that a content policy can take as they are, without doubles. */
export const appOrigins = (origins: readonly string[]): string[] =>
  [...new Set(origins)].filter((origin) => ORIGIN.test(origin)).slice(0, ORIGINS_MAX)
