/*
 * Connects the method names that clients call to the check service, and turns loosely typed
 * parameters into plain strings and booleans on the way. Deciding whether an id, a time or a
 * schedule is acceptable is left to the service.
 */
import { type CheckMethods, text } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { CheckService } from './check-service'

const asText = (value: unknown): string => text(value) ?? ''

export const checkMethods = (checks: CheckService): Handlers<CheckMethods> => ({
  'checks.list': async () => {
    // Must finish before the list is read.
    await checks.prepare()
    return checks.list()
  },
  'checks.toggle': ({ id, enabled }) => checks.toggle(asText(id), enabled === true),
  'checks.runNow': ({ id }) => {
    // The result is not awaited, so the reply does not tell how the run ended.
    checks.runNow(asText(id))
    return { ok: true }
  },
  'checks.setBriefingAt': ({ at }) => checks.setBriefingAt(asText(at)),
  'automations.draft': (params) => checks.draft(asText(params.text)),
  'automations.save': ({ id, title, schedule, after, prompt }) =>
    checks.save({
      id: String(id ?? ''),
      title: asText(title),
      schedule: asText(schedule),
      after: asText(after),
      prompt: asText(prompt),
    }),
  'automations.remove': ({ id }) => checks.remove(asText(id)),
})
