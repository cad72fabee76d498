export const PROVIDER_IDS = ['claude', 'codex', 'gemini'] as const
export type ProviderId = (typeof PROVIDER_IDS)[number]

/**
 * Features that a conversation may lack, depending on its provider and on whether its agent can use the app's tools.
 */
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

/** In order: usable; not checked yet; not installed or refused; not signed in; too old. */
export type ProviderReadiness = 'ready' | 'unknown' | 'missing' | 'login' | 'old'

export interface ProviderState {
  id: ProviderId
  state: ProviderReadiness
  version: string | null
  /** What the person should know or do. */
  note: string | null
  /** The program that runs the conversations. This field and those below are for Gemini only. */
  runtime?: 'gemini' | 'agy'
  /** "on": conversations use an API key from the vault. "available": the vault is open, but grants them no key yet. */
  apiKey?: 'on' | 'available'
  models?: { id: string; name: string }[]
}
