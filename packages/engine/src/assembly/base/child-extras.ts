/*
 * Collects what a Claude child receives besides its conversation. The outer function binds the
 * stores once; the one it returns works per conversation and reads switches and servers anew. The
 * servers are chosen first, because the connector settings and the browser's environment both
 * depend on them. Options without content are left out instead of being passed empty.
 */
import { BROWSER_SERVER } from '@pelmoria/contract'
import { type AgentChildOptions, TODO_ENV } from '../../agents'
import { classify } from '../../approvals'
import type { AppStore } from '../../apps'
import { browserEnv } from '../../browser'
import type { Settings } from '../../core'
import { checkRunners } from '../../harness'
import type { Conversation } from '../../sessions'
import { connectorsOffSettings, connectorsOn, isOwn, projectMcpNames, userMcpNames } from '../../tool-servers'
import type { AppServers } from './app-servers'
import type { BaseNeeds } from './base-needs'

interface ChildExtrasNeeds extends BaseNeeds {
  settings: Settings
  servers: AppServers
  apps: Pick<AppStore, 'deniedSkills'>
}

/**
 * The options of a Claude child that do not come from its conversation: tool servers, plug-in, environment and
 * settings.
 */
export const claudeChildExtras = ({ world, stores, settings, servers, apps }: ChildExtrasNeeds) => {
  const { approvalSettings, secrets, ownTools, harness, folderTrust } = stores

  // Tells whether a command would run without a card under the rules and mode of this moment. Any
  // decision other than `auto` counts as no.
  const runsUnasked = ({ kind, cwd, checkout }: Conversation, command: string): boolean => {
    if (kind === 'check') return false // a check may not run commands
    const context = {
      cwd,
      kind,
      checkout,
      rules: approvalSettings.rules(),
      mode: approvalSettings.mode(),
      secrets,
      ownTools,
    }
    return classify('Bash', { command }, context).decision === 'auto'
  }

  /** Settings that turn off the person's connectors for the agent; undefined if it may use them. */
  const withoutConnectors = ({ kind, projectId, cwd }: Conversation, own: string[]): object | undefined => {
    if (!isOwn(kind) || connectorsOn(settings, projectId)) return undefined
    const { userClaudeJson } = world
    return connectorsOffSettings(userMcpNames(userClaudeJson), own, projectMcpNames(userClaudeJson, cwd))
  }

  return (conversation: Conversation): Partial<AgentChildOptions> => {
    const own = servers.appServersFor(conversation)
    const connectorsOff = withoutConnectors(
      conversation,
      own.map(({ name }) => name),
    )
    // Holds the switched-off tools and, if their settings were made, the connectors. The
    // environment gets the list joined by commas, or an empty string if nothing is off.
    const off = [...servers.switchedOff(conversation), ...(connectorsOff ? ['connectors'] : [])]
    // The chain yields the endpoint itself only for the person's own conversation that was offered
    // the browser server; otherwise no browser variables are set.
    const endpoint =
      isOwn(conversation.kind) && own.some(({ name }) => name === BROWSER_SERVER) && world.browser?.external
    // Read for each child, so a change in the denied skills reaches the next one.
    const { deniedSkills } = apps
    const plugin = harness.childOptions(checkRunners((command) => runsUnasked(conversation, command)))
    // The later `env` key replaces the plug-in's whole environment, which is why `plugin.env` is
    // spread again inside it. The tool servers are passed as functions, so each is created only
    // when the child asks for it.
    return {
      folderConsent: folderTrust.consentFor(conversation),
      ...plugin,
      ...(own.length > 0 && {
        mcpServers: Object.fromEntries(own.map((entry) => [entry.name, () => entry.server(conversation)])),
      }),
      ...(connectorsOff && { settings: connectorsOff }),
      env: {
        ...plugin.env,
        ...(endpoint && browserEnv(endpoint, conversation.key)),
        ...(isOwn(conversation.kind) && { [TODO_ENV]: '1' }),
        PELMORIA_TOOLS_OFF: off.join(','),
      },
      ...(deniedSkills.length > 0 && { disallowedTools: deniedSkills }),
    }
  }
}
