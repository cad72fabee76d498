/*
 * Keeps the automations in two settings keys, one for those with a schedule and one for those that
 * follow an event. `list` joins both and drops entries of the wrong shape, and the other methods
 * build on it. Saving and removing change that joined list and write it back whole, so an entry
 * that `list` drops is also gone after the next write.
 */
import { randomUUID } from 'node:crypto'
import { type Automation, type AutomationFields, fields } from '@pelmoria/contract'
import { type Core, cut } from '../../core'
import { cronFields, parseCron } from '../cron'
import { AUTOMATION_COPY } from './texts'

/** Maps the ids of declared events to their titles. */
export type KnownEvents = ReadonlyMap<string, string>

export const TITLE_MAX = 60
export const PROMPT_MAX = 4000
const TIMED_KEY = 'automations'
const AFTER_KEY = 'automations.after'
const ID_PREFIX = 'auto-'

/**
 * An automation has exactly one trigger: either a schedule that parses and no `after`, or a
 * non-empty `after` and the schedule ''.
 */
const isAutomation = (value: unknown): value is Automation => {
  const { id, title, prompt, schedule, after, createdAt } = fields(value)
  if (typeof id !== 'string' || !id.startsWith(ID_PREFIX) || typeof createdAt !== 'number') return false
  if (typeof title !== 'string' || typeof prompt !== 'string' || typeof schedule !== 'string') return false
  return after === undefined
    ? !!parseCron(schedule)
    : typeof after === 'string' && after !== '' && schedule === ''
}

/** Returns the fields as they are stored. Throws for the first invalid one. */
const validated = (given: AutomationFields, events: KnownEvents) => {
  // Trimmed before the checks, so a title or prompt of spaces counts as missing.
  const title = given.title.trim()
  const prompt = given.prompt.trim()
  const schedule = cronFields(given.schedule ?? '').join(' ')
  const after = given.after?.trim()
  if (!title) throw new Error(AUTOMATION_COPY.noTitle)
  if (!prompt) throw new Error(AUTOMATION_COPY.noPrompt)
  if (prompt.length > PROMPT_MAX) throw new Error(AUTOMATION_COPY.tooLong(PROMPT_MAX))
  if (after && schedule) throw new Error(AUTOMATION_COPY.twoTriggers)
  if (after && !events.has(after))
    throw new Error(AUTOMATION_COPY.unknownEvent(cut(after, 64), [...events.keys()]))
  if (!after && !parseCron(schedule)) throw new Error(AUTOMATION_COPY.badSchedule)
  // A title over 60 characters is cut, whereas a prompt over 4000 was refused above. `after` is
  // left out rather than stored empty, as `isAutomation` rejects an empty one.
  return { title: cut(title, TITLE_MAX), schedule, ...(after && { after }), prompt }
}

/** The person's automations. */
export class AutomationStore {
  constructor(private readonly core: Pick<Core, 'db' | 'settings'>) {}

  /** The scheduled automations, then those that follow an event. */
  list(): Automation[] {
    const timed = this.read(TIMED_KEY)
    // An id found under both keys is listed once, and the scheduled entry wins.
    return [...timed, ...this.read(AFTER_KEY).filter(({ id }) => !timed.some((other) => other.id === id))]
  }

  get(id: string): Automation | null {
    return this.list().find((automation) => automation.id === id) ?? null
  }

  save(given: AutomationFields, now: number, events: KnownEvents): Automation {
    const values = validated(given, events)
    // An unknown id throws, so a caller cannot choose the id of a new automation.
    const old = given.id ? this.existing(given.id) : null
    const id = old?.id ?? ID_PREFIX + randomUUID()
    // An edit keeps `createdAt` and renews `updatedAt`, which `automationCheck` takes as the time
    // since which the check exists in this form.
    const saved = { id, ...values, createdAt: old?.createdAt ?? now, updatedAt: now }
    const all = this.list()
    this.write(old ? all.map((other) => (other.id === id ? saved : other)) : [...all, saved])
    return saved
  }

  remove(id: string): void {
    // Throws for an unknown id before anything is written.
    this.existing(id)
    this.write(this.list().filter((automation) => automation.id !== id))
  }

  private existing(id: string): Automation {
    const automation = this.get(id)
    if (!automation) throw new Error(AUTOMATION_COPY.unknown)
    return automation
  }

  private read(key: string): Automation[] {
    // A missing or malformed setting counts as an empty list.
    const stored = this.core.settings.getJson(key)
    return Array.isArray(stored) ? stored.filter(isAutomation) : []
  }

  /** In one transaction, since an automation may move from one settings key to the other. */
  private write(all: Automation[]): void {
    const { db, settings } = this.core
    // `db.transaction` only returns a function; the call at the end runs the two writes.
    db.transaction(() => {
      settings.set(TIMED_KEY, JSON.stringify(all.filter(({ after }) => !after)))
      settings.set(AFTER_KEY, JSON.stringify(all.filter(({ after }) => after)))
    })()
  }
}
