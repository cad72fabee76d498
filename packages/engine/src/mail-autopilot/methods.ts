/*
 * Hands mail requests to the mail service. Status and autopilot answers pass through unchanged,
 * while mails come back wrapped as `item` or `items`.
 */
import type { MailMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { MailService } from './mail-service'

export const mailMethods = (mail: MailService): Handlers<MailMethods> => ({
  'mail.status': () => mail.status(),
  'mail.setAutopilot': (change) => mail.setAutopilot(change),
  'mail.items': ({ state }) => ({ items: mail.items(state) }),
  'mail.updateDraft': async (edit) => ({ item: await mail.updateDraft(edit) }),
  'mail.ignore': async (ref) => ({ item: await mail.ignore(ref) }),
})
