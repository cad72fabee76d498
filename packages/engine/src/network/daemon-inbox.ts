import { fields, finite, records, text, texts } from '@pelmoria/contract'

export interface DaemonMessage {
  id?: string
  /** The sender's address, as the daemon knows it. */
  from?: string
  body?: string
  sentAt?: number
}

/** The messages in a mailbox. They stay there until a "delivered" call names them. */
export interface DaemonInbox {
  messages: DaemonMessage[]
  /** All messages as one text for an agent. */
  text: string
  /** The cloud account that the daemon is linked to. */
  account?: string
  /** The ids of those messages that were sent from the cloud account above. */
  sameAccount: string[]
}

export const readInbox = (value: unknown): DaemonInbox => {
  const inbox = fields(value)
  return {
    messages: records(inbox.messages).map(({ id, from, body, sent_at }) => ({
      id: text(id),
      from: text(from),
      body: text(body),
      sentAt: finite(sent_at),
    })),
    text: text(inbox.text) ?? '',
    account: text(inbox.account),
    sameAccount: texts(inbox.same_account),
  }
}

/**
 * Whether the daemon is linked to the signed-in account. Only then is `sameAccount` about the person's own messages.
 */
export const isLinkedToAccount = ({ account }: DaemonInbox, signedIn: string | null): boolean =>
  signedIn !== null && account === signedIn

/** Whether a message comes from one of the person's own computers. */
export const fromOwn = ({ id, from }: DaemonMessage, person: string | null, sameAccount: string[]): boolean =>
  (person !== null && from?.startsWith(`${person}/`) === true) ||
  (id !== undefined && sameAccount.includes(id))
