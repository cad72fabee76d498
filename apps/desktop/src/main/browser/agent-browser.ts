import { type Engine, type EngineBrowser, startBrowserEndpoint } from '@pelmoria/engine'
import type { BrowserHost } from './browser-host'
import { AllowedSites } from './tools/allowed-sites'
import type { BrowserTools } from './tools/browser-tools'
import type { FilledSecrets } from './tools/filled-secrets'
import type { BrowserToolOptions } from './tools/vault-fills'

interface AgentBrowserDeps {
  host: BrowserHost
  filled: FilledSecrets
  /** Undefined until the engine is made, since the engine itself needs this browser. */
  engine(): Engine | undefined
}

/**
 * Offers the embedded browser to the engine's agents, and over an endpoint to programs that they start. Resolves when
 * the endpoint listens.
 */
export const startAgentBrowser = async ({
  host,
  filled,
  engine,
}: AgentBrowserDeps): Promise<EngineBrowser & { forget(key: string): void }> => {
  const vault: Required<BrowserToolOptions> = {
    login: (...call) => engine()?.vaultLogin(...call) ?? null,
    newPassword: (...call) => engine()?.vaultNewPassword(...call) ?? null,
    requestFill: (...call) =>
      engine()?.vaultRequestFill(...call) ?? { ok: false, why: 'the engine is not running' },
  }
  const { login, newPassword } = vault

  const hideValues = async (text: string) => engine()?.vaultHideValues(text) ?? text

  const allowed = new AllowedSites()
  let tools: Promise<BrowserTools> | undefined
  const serverFor = async (key: string, options: BrowserToolOptions) => {
    tools ??= import('./tools/browser-tools').then(
      ({ BrowserTools }) => new BrowserTools(host, filled, hideValues, allowed),
    )
    return (await tools).browserMcpFor(key, options)
  }

  return {
    mcp: (key) => serverFor(key, vault),
    origin: (key) => host.aiOrigin(key),
    allowedOn: (key, tool, input, site) => allowed.add(key, { tool, input, site }),
    forget(key) {
      host.forget(key)
      allowed.forget(key)
      void tools?.then((tools) => tools.forget(key))
    },
    external: await startBrowserEndpoint((key) => serverFor(key, { login, newPassword })),
  }
}
