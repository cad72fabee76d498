import { type Automation, fields } from '@pelmoria/contract'
import { type ApprovalStore, outlivesAgents } from '../../approvals'
import type { Core } from '../../core'
import type { Conversation } from '../../sessions'
import { logFailure } from '../runner/slot-timers'
import { AUTOMATION_COPY, AUTOMATION_NOTE } from './texts'

/** By automation, the message that had to wait for its turn. */
const HELD_KEY = 'automations.held'

/** So long a question may wait for the person before it makes way for an automation. */
const QUESTION_MS = 30 * 60_000

type Request = Pick<Automation, 'id' | 'title' | 'prompt'>

export interface AutomationSender {
  send(automation: Request): void
  /** Its last message is still running or held. */
  busy(automation: Request): boolean
  /** Some unattended message is. */
  queued(): boolean
  /** Those whose message still waited when the application ended, which loses it. Tells them once. */
  takeLost(): string[]
}

const automationTag = (id: string) => `automation:${id}`

interface SenderDeps extends Pick<Core, 'clock' | 'db' | 'writes' | 'settings' | 'log'> {
  approvals: Pick<ApprovalStore, 'pendingAsked'>
  notify?(title: string, body: string): void
}

/** Sends automations to the assistant, as messages that nobody may be watching. */
export const automationSender = (
  zun: Pick<
    Conversation,
    'key' | 'send' | 'hasTag' | 'isHeld' | 'unattendedPending' | 'asksAside' | 'passOverQuestions'
  >,
  { clock, db, writes, settings, log, approvals, notify }: SenderDeps,
): AutomationSender => {
  // A turn has the id of its message.
  const began = db.prepare<[unknown]>('SELECT 1 FROM turns WHERE id = ?')
  // A full disk must not keep the engine from starting.
  const forgetHeld = writes.prepare<[string]>('DELETE FROM settings WHERE key = ?')
  const held = () => fields(settings.getJson(HELD_KEY))
  const isHeld = (id: string) => zun.isHeld(String(held()[id]))
  /** The cards for which the assistant waits. */
  const cards = () =>
    approvals
      .pendingAsked()
      .filter(({ approval }) => approval.sessionKey === zun.key && !outlivesAgents(approval))
  /** Or a question that nobody answers would keep all reminders from coming. */
  const waitFor = (msgId: string) => {
    const questions = cards().filter(({ approval }) => approval.tool === 'AskUserQuestion')
    const latest = questions.at(-1)?.askedAt ?? clock.now()
    const left = latest + QUESTION_MS - clock.now()
    if (left <= 0) zun.passOverQuestions()
    const look = () => {
      if (zun.isHeld(msgId)) waitFor(msgId)
    }
    clock.setTimeout(() => logFailure(look), left > 0 ? left : QUESTION_MS).unref?.()
  }
  return {
    send({ id, title, prompt }) {
      log('automation.sent', zun.key, { id })
      const tag = automationTag(id)
      // The same reminder takes the place of its last one.
      if (zun.asksAside && zun.hasTag(tag)) zun.passOverQuestions()
      const msgId = zun.send(`${AUTOMATION_COPY.header(title)}\n\n${prompt}`, {
        tag,
        network: 'unattended',
        aiNote: AUTOMATION_NOTE,
      })
      if (zun.isHeld(msgId)) {
        waitFor(msgId)
        // A reminder would not be heard until the person has answered.
        if (cards().length > 0) notify?.(AUTOMATION_COPY.header(title), '')
        logFailure(() => settings.set(HELD_KEY, JSON.stringify({ ...held(), [id]: msgId })))
      }
    },
    busy: ({ id }) => isHeld(id) || (zun.hasTag(automationTag(id)) && !zun.asksAside),
    queued: () => zun.unattendedPending && !zun.asksAside,
    takeLost() {
      const lost = Object.entries(held()).filter(([, msgId]) => !began.get(String(msgId)))
      forgetHeld.run(HELD_KEY)
      return lost.map(([id]) => id)
    },
  }
}
