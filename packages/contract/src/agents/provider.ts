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

/** Usable; not found out; not installed or refused; not signed in; too old. */
export type ProviderReadiness = 'ready' | 'unknown' | 'missing' | 'login' | 'old'

export interface ProviderState {
  id: ProviderId
  state: ProviderReadiness
  version: string | null
  /** What the person should know or do. */
  note: string | null
  /** Gemini only, like all that follows: the program that answers. */
  runtime?: 'gemini' | 'agy'
  /** The vault's key is lent to conversations, or could be. */
  apiKey?: 'on' | 'available'
  models?: { id: string; name: string }[]
}
