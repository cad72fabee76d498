import type { Automation } from '@pelmoria/contract'
import { isWatched } from '../../approvals'
import type { Core } from '../../core'
import { automationTag, type Conversation } from '../../sessions'
import { nextAt, parseCron } from '../cron'
import { CATCH_UP_MS } from '../runner/slot-timers'
import { AUTOMATION_COPY, AUTOMATION_NOTE } from './texts'

const DAY_MS = 24 * 60 * 60_000

type Request = Pick<Automation, 'id' | 'title' | 'prompt' | 'schedule'>

export interface AutomationSender {
  send(automation: Request): void
  /** Whether the automation's last message is still queued or in progress. */
  busy(automation: Pick<Request, 'id'>): boolean
  /** Whether any message that the person did not write is queued or in progress. */
  queued(): boolean
}

/** A message that repeats within a day expires, so that none are sent late after a night in which the PC was off. */
const expiryOf = (schedule: string, now: number): number | null => {
  const cron = parseCron(schedule)
  const next = cron && nextAt(cron, now)
  return next !== null && next <= now + DAY_MS ? now + CATCH_UP_MS : null
}

interface SenderDeps extends Pick<Core, 'clock' | 'log'> {
  notify?(title: string, body: string): void
}

/**
 * Sends automations as messages to the assistant, whose conversation queues them. They count as unattended, since the
 * person may be away.
 */
export const automationSender = (
  zun: Pick<Conversation, 'key' | 'send' | 'isHeld' | 'hasWork' | 'cards'>,
  { clock, log, notify }: SenderDeps,
): AutomationSender => ({
  send({ id, title, prompt, schedule }) {
    log('automation.sent', zun.key, { id })
    const msgId = zun.send(`${AUTOMATION_COPY.header(title)}\n\n${prompt}`, {
      tag: automationTag(id),
      network: 'unattended',
      aiNote: AUTOMATION_NOTE,
      keepUntil: expiryOf(schedule, clock.now()),
    })
    // The assistant waits for an answer of the person, so it cannot deliver a reminder now.
    if (zun.isHeld(msgId) && zun.cards.length > 0) notify?.(AUTOMATION_COPY.header(title), '')
  },
  busy: ({ id }) => zun.hasWork(({ tag }) => tag === automationTag(id)),
  queued: () => zun.hasWork(({ network }) => !isWatched(network)),
})
