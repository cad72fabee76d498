// Sends and drafts mail. Everything is checked before anything is changed at Google.
import { GoogleApiError, type GoogleApiHandle, GoogleUnreachable, isNotFound, orGone } from '../google-api'
import { DRAFT_COPY, MAILBOX_COPY, SEND_COPY } from '../texts'
import { type AttachGuard, checkFilesSize, readMailFiles } from './mail-files'
import { hasLabel, header } from './message-parts'
import { DRAFT_MARK, type MailFile, mimeBytes, type OutgoingMail, type ReplyRefs } from './mime'
import { draftsWithText, hasExactText, messageFiles } from './read-mail'
import type { GmailMessage } from './records'
import { deleteDraft, getDraft, getMessage, putMessage, threadDrafts } from './requests'

/** The message that a mail answers, and its thread. */
interface Threading {
  reply: ReplyRefs
  threadId: string
}

/** `idHeader` holds the id of the answered message: "Message-ID" in that message, "In-Reply-To" in a draft. */
const threadingOf = ({ payload, threadId }: GmailMessage, idHeader: string): Threading => ({
  reply: { messageId: header(payload, idHeader), references: header(payload, 'References') },
  threadId,
})

const replyOf = async (api: GoogleApiHandle, replyTo?: string): Promise<Threading | undefined> =>
  replyTo
    ? threadingOf(await getMessage(api, replyTo, 'metadata', ['Message-ID', 'References']), 'Message-ID')
    : undefined

const isAgentDraft = ({ payload }: GmailMessage): boolean =>
  header(payload, DRAFT_MARK.name) === DRAFT_MARK.value

/** Reads the draft's message. If the draft was sent or deleted, throws an error with the text `gone`. */
const draftMessage = async (
  api: GoogleApiHandle,
  draftId: string,
  gone: string = DRAFT_COPY.gone,
): Promise<GmailMessage> => {
  try {
    const { message: ref } = await getDraft(api, draftId)
    const message =
      ref && (await getMessage(api, ref.id, 'metadata', [DRAFT_MARK.name, 'In-Reply-To', 'References']))
    if (message && !hasLabel(message, 'TRASH')) return message
  } catch (error) {
    if (!isNotFound(error)) throw error
  }
  throw new GoogleApiError(gone)
}

/** Whether saving `text` would overwrite a version of the draft that the person has not seen. */
export const wouldOverwriteUnseen = async (
  api: GoogleApiHandle,
  draftId: string,
  seen: string,
  text: string,
) => {
  const { id } = await draftMessage(api, draftId, MAILBOX_COPY.gone)
  // An earlier save may have stored this text although its answer was lost.
  return id !== seen && !(await hasExactText(api, id, text))
}

/** Finds the thread's draft that an agent wrote. */
const markedDraftIn = async (api: GoogleApiHandle, threadId: string) => {
  for (const [messageId, id] of await threadDrafts(api, threadId)) {
    const message = await getMessage(api, messageId, 'metadata', [DRAFT_MARK.name]).catch(orGone)
    if (message && isAgentDraft(message) && !hasLabel(message, 'TRASH')) return { id, messageId }
  }
}

const writeMessage = (
  api: GoogleApiHandle,
  where: Parameters<typeof putMessage>[1],
  mail: OutgoingMail,
  {
    from,
    threading,
    files,
    mark,
  }: { from: string; threading?: Threading; files: MailFile[]; mark?: boolean },
) => {
  checkFilesSize(files)
  const bytes = mimeBytes(mail, from, threading?.reply, { files, mark })
  return putMessage(api, where, bytes, threading?.threadId, files.length > 0)
}

export const sendMail = async (
  api: GoogleApiHandle,
  mail: OutgoingMail,
  from: string,
  cwd: string,
  guard?: AttachGuard,
) => {
  const files = await readMailFiles(mail.attachments ?? [], cwd, guard)
  const threading = await replyOf(api, mail.replyTo)
  return writeMessage(api, 'send', mail, { from, files, threading }).catch((error) => {
    // The mail may have been sent. "Unreachable" would make an agent send it again, so the error says that this is
    // unknown.
    throw error instanceof GoogleUnreachable ? new GoogleApiError(SEND_COPY.unknown) : error
  })
}

/**
 * Saves an agent's draft. Replaces only a draft that an agent wrote: the given one, or the one in the answered thread.
 */
export const draftMail = async (
  api: GoogleApiHandle,
  mail: OutgoingMail,
  from: string,
  draftId: string | undefined,
  cwd: string,
  guard?: AttachGuard,
): Promise<{ id: string; updated: boolean; files: number }> => {
  const given = mail.attachments && (await readMailFiles(mail.attachments, cwd, guard))
  let threading = await replyOf(api, mail.replyTo)
  let target: { id: string; messageId: string } | undefined
  if (draftId) {
    const message = await draftMessage(api, draftId)
    if (!isAgentDraft(message)) throw new GoogleApiError(DRAFT_COPY.notOurs)
    target = { id: draftId, messageId: message.id }
    threading ??= threadingOf(message, 'In-Reply-To')
  } else if (threading) {
    target = await markedDraftIn(api, threading.threadId)
  }
  const files = given ?? (target ? await messageFiles(api, target.messageId) : [])
  const { id } = await writeMessage(api, { draftId: target?.id }, mail, {
    from,
    threading,
    files,
    mark: true,
  })
  return { id, updated: target !== undefined, files: files.length }
}

/** Deletes an agent's draft of a mail that has been sent, unless the person has changed it. */
export const dropSentDraft = async (api: GoogleApiHandle, draftId: string, text: string): Promise<void> => {
  const message = await draftMessage(api, draftId)
  if (isAgentDraft(message) && (await hasExactText(api, message.id, text))) await deleteDraft(api, draftId)
}

/** Saves the person's draft. Removes the mark of an agent's draft, so that no agent replaces it afterwards. */
export const saveDraft = async (
  api: GoogleApiHandle,
  mail: OutgoingMail,
  from: string,
  draftId: string | undefined,
  filesFrom = (current: MailFile[]) => current,
  isAutopilot: (draftId: string) => boolean = () => false,
): Promise<{ id: string }> => {
  const existing = draftId ? await draftMessage(api, draftId, MAILBOX_COPY.gone) : undefined
  const files = filesFrom(existing ? await messageFiles(api, existing.id) : [])
  const threading = existing ? threadingOf(existing, 'In-Reply-To') : await replyOf(api, mail.replyTo)
  // An earlier attempt may have saved this draft although its response was lost. Then update that draft.
  const mayBeSaved = !existing && threading && mail.body.trim() !== ''
  const sameDrafts = mayBeSaved ? await draftsWithText(api, threading.threadId, mail.body) : []
  const target = draftId ?? sameDrafts.find((id) => !isAutopilot(id))
  const { id } = await writeMessage(api, { draftId: target }, mail, { from, threading, files })
  return { id }
}
