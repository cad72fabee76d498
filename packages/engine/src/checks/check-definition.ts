import type { AppId, CheckAutomation, TaxState } from '@pelmoria/contract'

/** A job that runs without the person: a built-in check, an automation or a step declared by a project. */
export interface CheckDefinition {
  id: string
  title: string
  /** A five-field cron expression in local time. Empty for a check that starts only after an event or by hand. */
  schedule: string
  /** Shown instead of the text made from `schedule`. */
  scheduleText?: string
  /** The question that each run asks the AI, to post its answer. A check has either this or `run`. */
  prompt?: string
  run?(context: CheckContext): unknown
  /** The check exists only while this app is installed. */
  app?: AppId
  /** The check's cards are collected for the morning briefing. */
  briefing?: boolean
  /** Missed runs that were due before this time are skipped. */
  since?: number
  /** Whether work of an earlier run is still pending elsewhere. Then no new run starts. */
  busy?(): boolean
  /** Whether a run would only queue behind other unattended work. Then a run after an event is tried again later. */
  queued?(): boolean
  automation?: CheckAutomation
}

/** What a check can use during one run. */
export interface CheckContext {
  /** When the run began. */
  now: number
  /** Asks the AI one question, in a conversation that can only read. Default folder: the assistant's. */
  ask(prompt: string, options?: { cwd?: string }): Promise<string>
  /** Posts a card for the person. `text` is Markdown. */
  post(text: string): void
  /** Asks the person with an approval card. There is no time limit. */
  propose(proposal: { summary: string; input?: unknown }): Promise<ProposalAnswer>
  projects(): CheckProject[]
  /** Keys that the check uses to remember what it has reported. The last 100 are stored. */
  remembered(key: string): boolean
  remember(key: string): void
  /** The folders that conversations use. The clean-up spares them. */
  foldersInUse?(): string[]
  /** Only for checks of the tax app. Resolves with null if there is no tax profile. */
  tax?(year: number): Promise<TaxState | null>
}

/** If the card was closed without a decision, both fields are false. */
interface ProposalAnswer {
  approved: boolean
  declined: boolean
  /** The card's input, with the person's edits. */
  input: unknown
}

export interface CheckProject {
  name: string
  dir: string
}

/** Use this for the default export of a built-in check's module. */
export const defineCheck = (definition: CheckDefinition): CheckDefinition => definition
