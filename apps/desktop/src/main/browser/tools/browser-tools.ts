/*
 * Builds the browser tools that an agent can call in one conversation and keeps the tab object
 * they share. Each call goes through one wrapper: it marks the tab busy, asks the list of allowed
 * sites whether the call still holds for the tab's present site, runs the action, turns a
 * rejection into an error answer and masks vault values in the text parts. What a tool does lies
 * in the imported actions, while this code decides which of them are offered and with what input.
 */
import { BROWSER_SERVER, FILL_FIELDS } from '@pelmoria/contract'
import { type ToolServer, toolServer, toolText, type VaultBrowser } from '@pelmoria/engine'
import type { BrowserHost } from '../browser-host'
import { click, navigate, pressKey, typeText } from './actions'
import { AiTab, Refused } from './ai-tab'
import type { AllowedSites } from './allowed-sites'
import type { FilledSecrets } from './filled-secrets'
import { onceLoaded } from './once-loaded'
import { screenshot } from './screenshot'
import { snapshot } from './snapshot'
import { changeTab, listTabs, resize, TAB_ACTIONS } from './tabs'
import { DESCRIPTIONS, FILL_COPY, INSTRUCTIONS, PAGE_COPY } from './texts'
import { type BrowserToolOptions, fillNewPassword, fillRequest, fillSecret } from './vault-fills'

/** Makes the tool servers with which agents work in their conversations' browsers. */
export class BrowserTools {
  /**
   * Reused by later calls of `browserMcpFor`, so servers made for the same conversation work on
   * one `AiTab` and share what it holds, such as `keys`.
   */
  private readonly tabs = new Map<string, AiTab>()

  constructor(
    private readonly host: BrowserHost,
    private readonly filled: FilledSecrets,
    private readonly hideValues: VaultBrowser['vaultHideValues'],
    private readonly allowed: AllowedSites,
  ) {}

  browserMcpFor(sessionKey: string, options: BrowserToolOptions = {}): Promise<ToolServer> {
    const tab = this.tabs.get(sessionKey) ?? new AiTab(this.host, sessionKey, this.filled)
    this.tabs.set(sessionKey, tab)
    return serverFor(tab, options, this.hideValues, this.allowed)
  }

  /** Drops the state of a conversation that was removed. */
  forget(sessionKey: string): void {
    // A server made earlier still holds the old `AiTab` through its closure; the next
    // `browserMcpFor` for this key starts with a new one.
    this.tabs.delete(sessionKey)
  }
}

const serverFor = (
  tab: AiTab,
  { login, newPassword, requestFill }: BrowserToolOptions,
  hideValues: VaultBrowser['vaultHideValues'],
  allowed: AllowedSites,
) =>
  toolServer(BROWSER_SERVER, INSTRUCTIONS, ({ tool, z }) => {
    // The type of the function that `tool` expects for a shape, so that `define` can check each
    // action's input against its schema.
    type Handler<Shape extends Parameters<typeof tool>[2]> = Parameters<typeof tool<Shape>>[3]
    const define = <Shape extends Parameters<typeof tool>[2]>(
      name: keyof typeof DESCRIPTIONS,
      shape: Shape,
      run: (
        tab: AiTab,
        input: Parameters<Handler<Shape>>[0],
        signal: AbortSignal,
      ) => ReturnType<Handler<Shape>>,
    ) =>
      tool(name, DESCRIPTIONS[name], shape, async (input, extra) => {
        tab.markBusy()
        // The site is read anew at each call, since the page can have moved on after the user
        // allowed the action. This comes before `run`, so the answer that nothing was done holds.
        if (!allowed.admits(tab.sessionKey, name, input, tab.host.aiOrigin(tab.sessionKey)))
          return toolText(PAGE_COPY.movedOn, true)
        // Aborted when the person stops the agent. Steps that still wait must not run then.
        const { signal } = extra as { signal: AbortSignal }
        // `run` must return a promise for `.catch` to work, which is why the synchronous
        // `listTabs` is wrapped in an async function below. Error answers also pass through the
        // hiding that follows.
        const answer = await run(tab, input, signal).catch((error: Error) => failure(tab, error))
        // The page may show a secret of the vault that the vault did not fill in, such as a key that was created on
        // this page.
        for (const part of answer.content) if (part.type === 'text') part.text = await hideValues(part.text)
        return answer
      })

    const text = z.string()
    const submit = z.boolean().optional()
    // An entry whose option is missing becomes undefined, and the filter at the end drops it. The
    // new password tool needs `login` as well as `newPassword`, because its answers send the agent
    // to `browser_fill_secret`, which exists only with `login`.
    return [
      define('browser_navigate', { url: text }, navigate),
      define('browser_snapshot', {}, onceLoaded(snapshot)),
      define('browser_screenshot', {}, onceLoaded(screenshot)),
      define('browser_resize', { width: z.int().min(320).max(4000) }, resize),
      define('browser_click', { ref: text }, click),
      define('browser_type', { ref: text, text, submit }, typeText),
      define('browser_key', { key: text }, pressKey),
      login &&
        define(
          'browser_fill_secret',
          { ref: text, secret: text, field: z.enum(FILL_FIELDS), submit },
          (tab, input, signal) => fillSecret(tab, input, login, signal),
        ),
      requestFill &&
        define(
          'browser_fill_vault_request',
          { field: text, key: text.optional(), ref: text.optional() },
          (tab, input) => fillRequest(tab, input, requestFill),
        ),
      login &&
        newPassword &&
        define(
          'browser_fill_new_password',
          { ref: text, confirmRef: text.optional(), username: text, name: text.optional() },
          (tab, input, signal) => fillNewPassword(tab, input, newPassword, signal),
        ),
      define('browser_tabs', {}, async (tab) => listTabs(tab)),
      define('browser_tab', { action: z.enum(TAB_ACTIONS), tab: z.int().optional() }, changeTab),
    ].filter((offered) => offered !== undefined)
  })

/** The message of a failed script comes from the page, so secrets in it are hidden as in any other result. */
const failure = (tab: AiTab, error: Error) => {
  if (error instanceof Refused) return toolText(error.message, true)
  // A message that holds a filled secret is replaced as a whole. Otherwise only its key-like parts
  // are hidden, with null as the site, because an error text does not tell which site a key
  // belongs to.
  return toolText(
    tab.holdsFilledSecret(error.message) ? FILL_COPY.shown : tab.keys.hide(error.message, null),
    true,
  )
}
