/**
 * A request that is sent to the assistant in the person's name: on a schedule, or each time a project's job has
 * succeeded.
 */
export interface Automation {
  id: string
  title: string
  /** A five-field cron expression in local time; "" when an event starts the automation. */
  schedule: string
  /** The id of the declared event that starts the automation. */
  after?: string
  prompt: string
  createdAt: number
  updatedAt?: number
}

/** The fields to save. With `id` they change that automation, without it they create one. */
export interface AutomationFields {
  id?: string
  title: string
  schedule?: string
  after?: string
  prompt: string
}

/** An automation that the AI made from the person's sentence. The person confirms it before it is saved. */
export interface AutomationDraft extends Pick<Automation, 'title' | 'schedule' | 'after' | 'prompt'> {
  scheduleText: string
}
