/*
 * Builds the mail service from the engine's core and the few things it needs from other areas, and
 * returns it with its methods, start and stop. The assistant is reduced to a conversation key and
 * a way to post notes.
 */
import type { Area } from '../area'
import type { CopiedData } from '../copied-data'
import type { Core } from '../core'
import type { Conversation } from '../sessions'
import type { MailDeps } from './mail-context'
import { MailService } from './mail-service'
import { mailMethods } from './methods'

interface MailNeeds extends Pick<MailDeps, 'google' | 'reader' | 'approvals' | 'pollMs'> {
  assistant: Pick<Conversation, 'key' | 'post'>
  copiedData: CopiedData
}

/** The mail autopilot. Its cards and notes appear in the assistant's conversation. */
export const mailArea = (core: Core, { assistant, copiedData, ...needs }: MailNeeds) => {
  const service = new MailService({
    ...core,
    ...needs,
    pcId: copiedData.ownId,
    // A function, so that a takeover reads the value of that moment and not the one at
    // construction.
    replacedPc: () => copiedData.replacedPc,
    cardSession: assistant.key,
    notify: (text) => assistant.post('assistant', text, { kind: 'mail' }),
  })
  return {
    service,
    methods: [mailMethods(service)],
    start() {
      service.start()
      // Not awaited, since takeOver itself tells the person which account could not be switched
      // on.
      copiedData.whenAnswered((answer) => answer === 'yes' && void service.takeOver())
    },
    stop: () => service.stop(),
  } satisfies Area & { service: MailService }
}
