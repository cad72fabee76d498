import type { AppId, CheckAutomation, TaxState } from '@pelmoria/contract'

/** A job that runs without the person: a built-in check, an automation or a step that a project declares. */
export interface CheckDefinition {
  id: string
  title: string
  /** A five-field cron in local time; empty for a check that starts only after an event or by hand. */
  schedule: string
  /** Shown instead of the schedule's own words. */
  scheduleText?: string
  /** Each run asks the AI this and posts the answer. A check has either this or `run`. */
  prompt?: string
  run?(context: CheckContext): unknown
  /** The check exists only while this app is installed. */
  app?: AppId
  /** Its cards are held for the morning briefing. */
  briefing?: boolean
  /** Slots before this time are not caught up. */
  since?: number
  /** Work of an earlier run is still pending elsewhere, so a start is skipped. */
  busy?(): boolean
  /** A start would only queue behind other unattended work, so one by an event is put off. */
  queued?(): boolean
  automation?: CheckAutomation
}

/** What one run of a check works with. */
export interface CheckContext {
  /** When the run began. */
  now: number
  /** Asks the AI once, in a conversation that can only read. Its folder is the assistant's unless given. */
  ask(prompt: string, options?: { cwd?: string }): Promise<string>
  /** A card for the person, as Markdown. */
  post(text: string): void
  /** Asks the person on an approval card, with no time limit. */
  propose(proposal: { summary: string; input?: unknown }): Promise<ProposalAnswer>
  projects(): CheckProject[]
  /** The check's memory of what it has reported; it keeps the last 100 keys. */
  remembered(key: string): boolean
  remember(key: string): void
  /** The folders that conversations use. */
  foldersInUse?(): string[]
  /** For checks of the tax app only; null without a tax profile. */
  tax?(year: number): Promise<TaxState | null>
}

/** A card that was closed undecided is neither approved nor declined. */
interface ProposalAnswer {
  approved: boolean
  declined: boolean
  /** After an edit, what the person made of it. */
  input: unknown
}

export interface CheckProject {
  name: string
  dir: string
}

/** For the default export of a built-in check's module. */
export const defineCheck = (definition: CheckDefinition): CheckDefinition => definition
