/*
 * Answers the mailbox calls of the app: listing, reading a thread, saving, sending and deleting
 * drafts, and fetching attachments. Params are treated as unchecked input, so they are shortened
 * or refused before they reach Gmail. Each call looks up its account in the store, and calls that
 * change a draft first make sure that it is not the autopilot's. After a successful change, or
 * when a draft turns out to be replaced or gone, changed() tells the rest of the app to reload.
 */
import {
  type GoogleAccountView,
  isRecord,
  MAIL_BOXES,
  type MailboxMethods,
  type MailboxPage,
  text,
  texts,
} from '@pelmoria/contract'
import { cut, errorText, type Handlers } from '../../core'
import type { GoogleStore } from '../accounts/google-store'
import type { MailFile } from '../gmail/mime'
import { messageFile } from '../gmail/read-mail'
import { deleteDraft, getDraft, sendDraft } from '../gmail/requests'
import { saveDraft, wouldOverwriteUnseen } from '../gmail/write-mail'
import { isNotFound, orGone } from '../google-api'
import { MAILBOX_COPY } from '../texts'
import { readThread } from './mail-thread'
import { accountPage } from './mailbox-page'

const BODY_MAX = 100_000
const ID_MAX = 200
const FILES_MAX = 50

export interface MailboxDeps {
  google: Pick<GoogleStore, 'list' | 'api'>
  /** Whether the draft belongs to the mail autopilot. Only its card may change or send it. */
  autopilotDraft(accountId: string, draftId: string): boolean
  uploads(ids: string[]): Promise<MailFile[]>
  changed(): void
}

/**
 * Turns a missing value into '', which the methods below read as "not given".
 */
const limitedText = (value: unknown, max = 20_000): string => cut(text(value) ?? '', max)

export const mailboxMethods = ({
  google,
  autopilotDraft,
  uploads,
  changed,
}: MailboxDeps): Handlers<MailboxMethods> => {
  const accountOf = (accountId: unknown): GoogleAccountView => {
    const account = google.list().find(({ id }) => id === accountId)
    if (!account) throw new Error(MAILBOX_COPY.noAccount)
    return account
  }
  const apiOf = (accountId: unknown) => google.api(accountOf(accountId).id)
  // Returns the id, so that a call can only use it once the check has passed.
  const checkDraft = (accountId: string, draftId: string): string => {
    if (autopilotDraft(accountId, draftId)) throw new Error(MAILBOX_COPY.autopilot)
    return draftId
  }

  return {
    'mailbox.accounts': () => ({ accounts: google.list() }),

    'mailbox.list': async ({ box, accountId, query, max, cursor }) => {
      if (!MAIL_BOXES.includes(box)) throw new Error(MAILBOX_COPY.badBox)
      const page: MailboxPage = { items: [], failed: [], next: {} }
      const asked = {
        box,
        query: limitedText(query, 500),
        max: max !== undefined && Number.isInteger(max) ? max : 30,
      }
      const read = async (account: GoogleAccountView) => {
        const { id, label } = account
        // There are three cases: undefined without a cursor asks for the first page, a token asks
        // for the next one, and '' means that this account is finished.
        const pageToken = isRecord(cursor) ? limitedText(cursor[id], 2000) : undefined
        if (pageToken === '') return // the cursor lacks this account: it has no further page
        try {
          const isAutopilot = (draftId: string) => autopilotDraft(id, draftId)
          const { items, next } = await accountPage(
            google.api(id),
            account,
            { ...asked, pageToken },
            isAutopilot,
          )
          // Reached only once the account's whole page is read, so a failed account adds no items.
          page.items.push(...items)
          if (next) page.next[id] = next
        } catch (error) {
          page.failed.push({ accountId: id, label, error: cut(errorText(error), 300) })
        }
      }
      // accountOf runs outside the try of read, so an unknown account rejects the call instead of
      // landing in failed.
      await Promise.all((accountId ? [accountOf(accountId)] : google.list()).map(read))
      // The accounts finish in any order, so the merged page is sorted here, newest first. Mails
      // without a readable date have 0 and come last.
      page.items.sort((a, b) => b.date - a.date)
      return page
    },

    'mailbox.thread': async ({ accountId, threadId }) => {
      const isAutopilot = (draftId: string) => autopilotDraft(accountId, draftId)
      return {
        thread: await readThread(
          apiOf(accountId),
          accountOf(accountId),
          limitedText(threadId, ID_MAX),
          isAutopilot,
        ),
      }
    },

    'mailbox.saveDraft': async (params) => {
      const account = accountOf(params.accountId)
      const body = text(params.body) ?? ''
      // A long body is refused, not shortened like the other fields, since a cut would lose part
      // of the person's text. Exactly 100,000 characters still pass.
      if (body.length > BODY_MAX) throw new Error(MAILBOX_COPY.tooLong)
      // Without a draftId this stays empty, and a new draft is made.
      const draftId = text(params.draftId) && checkDraft(account.id, limitedText(params.draftId))
      const mail = {
        to: limitedText(params.to),
        cc: limitedText(params.cc),
        bcc: limitedText(params.bcc),
        subject: limitedText(params.subject, 500),
        body: body.replace(/\r\n?/g, '\n'),
        replyTo: limitedText(params.replyTo, ID_MAX),
      }
      const seen = limitedText(params.messageId, ID_MAX)
      // This has to come before the uploads are taken: takeMailUploads removes them from the
      // store, and after a conflict the person may save again with the same ones. The new body
      // goes along because a draft that already holds it is no conflict.
      if (draftId && seen && (await wouldOverwriteUnseen(google.api(account.id), draftId, seen, mail.body))) {
        return { draftId, conflict: true }
      }
      // A missing keep leaves all current files in place, while an empty list drops them all.
      const keep: unknown[] | undefined = Array.isArray(params.keep)
        ? texts(params.keep).slice(0, FILES_MAX)
        : undefined
      const added = await uploads([...new Set(texts(params.uploads).slice(0, FILES_MAX))])
      // saveDraft calls this with the files that the draft has now. Kept ones stay in front and
      // new ones follow: parts 1 and 2 with keep ['2'] and one upload give part 2, then the
      // upload.
      const files = (current: MailFile[]) => [
        ...current.filter(({ partId }) => keep?.includes(partId) ?? true),
        ...added,
      ]
      const isAutopilot = (id: string) => autopilotDraft(account.id, id)
      const { id } = await saveDraft(google.api(account.id), mail, account.email, draftId, files, isAutopilot)
      changed()
      return { draftId: id }
    },

    'mailbox.attachment': async ({ accountId, messageId, partId }) => {
      const file = await messageFile(
        apiOf(accountId),
        limitedText(messageId, ID_MAX),
        limitedText(partId, 50),
      )
      if (!file) throw new Error(MAILBOX_COPY.noFile)
      return { name: file.name, mimeType: file.mimeType, data: file.data.toString('base64') }
    },

    'mailbox.sendDraft': async ({ accountId, draftId, messageId }) => {
      const draft = checkDraft(accountId, limitedText(draftId, ID_MAX))
      const seen = limitedText(messageId, ID_MAX)
      const api = apiOf(accountId)
      const send = async () => {
        // Each write gives a draft a new message, so another id means that the person has not seen
        // the current text. Without a messageId the draft is sent as it is.
        if (seen && (await getDraft(api, draft)).message?.id !== seen) {
          changed()
          throw new Error(MAILBOX_COPY.replaced)
        }
        return sendDraft(api, draft)
      }
      const { id, threadId } = await send().catch((error) => {
        if (isNotFound(error)) changed() // The draft was sent or deleted elsewhere, so the tab has to reload.
        throw error
      })
      changed()
      return { id, threadId }
    },

    'mailbox.deleteDraft': async ({ accountId, draftId }) => {
      // A draft that is already gone counts as deleted. The autopilot check throws while the
      // arguments are evaluated, so this catch cannot swallow it.
      await deleteDraft(apiOf(accountId), checkDraft(accountId, limitedText(draftId, ID_MAX))).catch(orGone)
      changed()
      return { ok: true }
    },
  }
}
