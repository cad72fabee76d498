/** A request that goes to the assistant in the person's name: on a schedule, or each time a project's job has ended. */
export interface Automation {
  id: string
  title: string
  /** A five-field cron in local time; empty when it follows an event. */
  schedule: string
  /** The id of the declared event that it follows. */
  after?: string
  prompt: string
  createdAt: number
  updatedAt?: number
}

/** What is saved: a new automation, or with an id a change of that one. */
export interface AutomationFields {
  id?: string
  title: string
  schedule?: string
  after?: string
  prompt: string
}

/** What the AI made of a sentence. The person confirms it before it is saved. */
export interface AutomationDraft extends Pick<Automation, 'title' | 'schedule' | 'after' | 'prompt'> {
  scheduleText: string
}
