import type { ToolServer } from '../tool-servers'
import type { BrowserEndpoint } from './browser-endpoint'

const BROWSER_URL_ENV = 'PELMORIA_BROWSER_MCP_URL'
const BROWSER_TOKEN_ENV = 'PELMORIA_BROWSER_MCP_TOKEN'

/** The desktop shell's embedded browser. `key` names a conversation. */
export interface EngineBrowser {
  mcp(key: string): Promise<ToolServer>
  /** The origin of the page in the AI's tab. */
  origin(key: string): string | null
  /** Records the site for which the person approved this call. On another site the browser refuses it. */
  allowedOn(key: string, tool: string, input: unknown, site: string | null): void
  external?: BrowserEndpoint
}

/** What the programs that an agent starts need to reach its conversation's browser. */
export const browserEnv = (endpoint: BrowserEndpoint, key: string): Record<string, string> => ({
  [BROWSER_URL_ENV]: endpoint.url,
  [BROWSER_TOKEN_ENV]: endpoint.tokenFor(key),
})
