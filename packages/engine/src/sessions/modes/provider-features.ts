import type { Feature, ProviderId } from '@pelmoria/contract'

const CLAUDE_ONLY: readonly Feature[] = [
  'workflowMode',
  'codeMode',
  'accountSwitch',
  'subagents',
  'side',
  'handoff',
  'harness',
  'teamMessages',
  'mcpApps',
  'editApproval',
  'steer',
  'todos',
  'skillsMenu',
]

const PROVIDER_LACKS: Record<ProviderId, readonly Feature[]> = {
  claude: [],
  codex: CLAUDE_ONLY,
  gemini: CLAUDE_ONLY,
}

/** The features that are missing as well when the agent cannot use the app's tool servers. */
const NO_APP_TOOLS: readonly Feature[] = ['appTools', 'coordinator']

export const lackedFeatures = (provider: ProviderId, appTools: boolean): Feature[] => [
  ...PROVIDER_LACKS[provider],
  ...(appTools ? [] : NO_APP_TOOLS),
]
