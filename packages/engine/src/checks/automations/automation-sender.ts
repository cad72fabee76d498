import type { Automation } from '@pelmoria/contract'
import type { Log } from '../../core'
import type { Conversation } from '../../sessions'
import { AUTOMATION_COPY, AUTOMATION_NOTE } from './texts'

type Request = Pick<Automation, 'id' | 'title' | 'prompt'>

export interface AutomationSender {
  send(automation: Request): void
  /** Its last message is still running or held. */
  busy(automation: Request): boolean
  /** Some unattended message is. */
  queued(): boolean
}

const automationTag = (id: string) => `automation:${id}`

/** Sends automations to the assistant, as messages that nobody may be watching. */
export const automationSender = (
  zun: Pick<Conversation, 'key' | 'send' | 'hasTag' | 'unattendedPending'>,
  log: Log,
): AutomationSender => ({
  send({ id, title, prompt }) {
    log('automation.sent', zun.key, { id })
    zun.send(`${AUTOMATION_COPY.header(title)}\n\n${prompt}`, {
      tag: automationTag(id),
      network: 'unattended',
      aiNote: AUTOMATION_NOTE,
    })
  },
  busy: ({ id }) => zun.hasTag(automationTag(id)),
  queued: () => zun.unattendedPending,
})
