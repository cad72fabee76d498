/** The result of a tool whose server provides a view for it. The chat shows that view in a frame. */
export interface AppCard {
  server: string
  tool: string
  /** The view's URI on its server. */
  resourceUri: string
  title: string
  /** The arguments of the tool call. */
  input: object
  result: object
  isError?: true
}

/** The web origins that a view may use, by purpose. */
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
  /** False when the view draws its own border. */
  prefersBorder: boolean
}

const ORIGINS_MAX = 30
const LABEL = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?'
const ORIGIN = new RegExp(`^(?:https|wss)://(?:\\*\\.)?${LABEL}(?:\\.${LABEL})*(?::\\d{1,5})?$`)

/** Removes duplicates and every origin that is not valid in a content security policy. */
export const appOrigins = (origins: readonly string[]): string[] =>
  [...new Set(origins)].filter((origin) => ORIGIN.test(origin)).slice(0, ORIGINS_MAX)
