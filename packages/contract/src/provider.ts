export const PROVIDER_IDS = ['claude', 'codex', 'gemini'] as const
export type ProviderId = (typeof PROVIDER_IDS)[number]

/** Things that a conversation may lack, depending on its provider and on whether its agent reaches the app's tools. */
export type Feature =
  | 'workflowMode'
  | 'codeMode'
  | 'accountSwitch'
  | 'subagents'
  | 'side'
  | 'handoff'
  | 'harness'
  | 'teamMessages'
  | 'mcpApps'
  | 'editApproval'
  | 'steer'
  | 'todos'
  | 'skillsMenu'
  | 'appTools'
  | 'coordinator'
