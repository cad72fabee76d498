/*
 * Offers an agent the Gmail and Drive tools for the linked accounts. A call resolves its account
 * by name, gets that account's API handle, passes it to a Gmail or Drive function and turns the
 * outcome into tool text. Searches may span all accounts and remember their hits; the other tools
 * work in exactly one. The server also remembers the content of each draft it saved, so that
 * sending the same mail can remove the draft. Sending, drafting and trashing mail report a change
 * once they have succeeded.
 */
import type { GoogleAccountView } from '@pelmoria/contract'
import { errorText } from '../../core'
import { toolServer, toolText } from '../../tool-servers'
import type { GoogleStore } from '../accounts/google-store'
import { DRIVE_ROLES, readFile, searchFiles, shareFile, trashFile, uploadFile } from '../drive'
import type { AttachGuard } from '../gmail/mail-files'
import type { OutgoingMail } from '../gmail/mime'
import { readAttachments, readMail, searchMail } from '../gmail/read-mail'
import { trashMail } from '../gmail/requests'
import { draftMail, dropSentDraft, sendMail } from '../gmail/write-mail'
import type { GoogleApiHandle } from '../google-api'
import { ATTACH_COPY, GOOGLE_COPY } from '../texts'
import type { FoundItems } from './found-items'
import { FIELD_TEXTS, googleInstructions, RESULT_TEXTS, TOOL_TEXTS } from './texts'

/**
 * Part of the name by which agents call the tools, as in mcp__google__send_mail, so approvals
 * depend on it as well.
 */
export const GOOGLE_SERVER = 'google'

/**
 * What one conversation's server needs. Relative paths are resolved against cwd, so a server
 * cannot be shared between conversations with different folders.
 */
interface GoogleToolContext {
  google: Pick<GoogleStore, 'list' | 'find' | 'api'>
  downloadDir: string
  /** The conversation's folder. */
  cwd: string
  /** Whether the file is a key or a credential. */
  secretPath(path: string): boolean
  /**
   * Filled by the searches here; the approval card can then describe a mail of which the call
   * gives only the id.
   */
  found: FoundItems
  /** A mail was drafted, sent or trashed. */
  changed(): void
}

/**
 * Text goes out as it is and anything else as indented JSON. Errors are not caught here: they
 * reject, and the agent receives them as a failed call.
 */
const runTool = async (work: () => Promise<unknown>) => {
  const result = await work()
  return toolText(typeof result === 'string' ? result : JSON.stringify(result, null, 2))
}

/** Creates the tool server for Gmail and Drive of the linked accounts. */
export const googleMcp = ({ google, downloadDir, cwd, secretPath, found, changed }: GoogleToolContext) => {
  // Looks the account up at each call, so one that was linked or removed since the server started
  // is taken into account.
  const accountOf = (name: string): GoogleAccountView => {
    const account = google.find(name)
    if (account) return account
    throw new Error(GOOGLE_COPY.unknown(name) + RESULT_TEXTS.known(google.list().map(({ label }) => label)))
  }

  // The lookup happens inside the callback, so an unknown name rejects like any other failure and
  // no request is made.
  const inAccount = (name: string, work: (api: GoogleApiHandle, email: string) => Promise<unknown>) =>
    runTool(() => {
      const { id, email } = accountOf(name)
      return work(google.api(id), email)
    })

  /** Searches one account or all. If an account fails, its error is returned beside the others' results. */
  const search = (name: string | undefined, find: (api: GoogleApiHandle) => Promise<object[]>) =>
    runTool(async () => {
      // The error handler is the second argument of then, so it covers only a failed search and
      // not a mistake in handling the hits.
      const hitsOf = ({ id, label }: GoogleAccountView) =>
        find(google.api(id)).then(
          (hits) => {
            for (const hit of hits) found.remember(hit)
            return hits.map((hit) => ({ account: label, ...hit }))
          },
          (error) => [{ account: label, error: errorText(error) }],
        )
      // A missing or empty name means every account. An unknown name fails the whole call instead
      // of giving an error entry. Promise.all keeps the order of the accounts, and with none
      // linked the result is an empty list.
      return (await Promise.all((name ? [accountOf(name)] : google.list()).map(hitsOf))).flat()
    })

  /** Refuses a link that leads to a secret file: the link may have been changed after the person's approval. */
  const attachGuard: AttachGuard = (path, realPath, given) => {
    // If notes is a folder link into the vault, notes/config looks harmless as a path but its real
    // path is secret, so it is refused, under the name the agent gave.
    if (secretPath(realPath) && !secretPath(path)) throw new Error(ATTACH_COPY.becameSecret(given))
  }

  /** The `contentKeyOf` of each draft of the agent, by draft id, to find the drafts of a mail that is sent. */
  const drafted = new Map<string, string>()
  // Encoding an array keeps the parts apart, so text cannot slip from one into the next. Files
  // count by number: a draft with one file does not match a mail sent with none.
  const contentKeyOf = ({ to, body }: OutgoingMail, email: string, files: number) =>
    JSON.stringify([email, to, body, files])

  // The instructions are written once, at creation, and do not follow later changes to the
  // accounts; the lookups above do.
  return toolServer(GOOGLE_SERVER, googleInstructions(google.list()), ({ tool, z }) => {
    const optional = z.string().optional()
    const account = z.string().describe(FIELD_TEXTS.account)
    const one = { id: z.string(), account }
    // Only the searches may leave the account out; everywhere else the schema requires it.
    const searching = {
      query: z.string(),
      max: z.number().optional(),
      account: optional.describe(FIELD_TEXTS.account),
    }
    // Omitted attachments stay undefined and do not become [], because for a draft the two differ:
    // keep the files or drop them.
    const mail = {
      account,
      to: z.string().describe(FIELD_TEXTS.to),
      cc: optional,
      bcc: optional,
      subject: z.string(),
      body: z.string().describe(FIELD_TEXTS.body),
      replyTo: optional.describe(FIELD_TEXTS.replyTo),
      attachments: z.array(z.string()).optional().describe(FIELD_TEXTS.attachments),
    }
    const attachment = {
      id: z.string().describe(FIELD_TEXTS.messageId),
      account,
      name: optional.describe(FIELD_TEXTS.fileName),
    }
    const draft = { ...mail, draftId: optional.describe(FIELD_TEXTS.draftId) }
    const upload = { path: z.string(), account, name: optional, folderId: optional }
    // The enum rejects a role that Drive sharing does not offer before the handler runs.
    const share = { id: z.string(), email: z.string(), role: z.enum(DRIVE_ROLES), account }

    return [
      tool('search_mail', TOOL_TEXTS.search_mail, searching, ({ account, query, max }) =>
        search(account, (api) => searchMail(api, query, max)),
      ),
      tool('read_mail', TOOL_TEXTS.read_mail, one, ({ account, id }) =>
        inAccount(account, (api) => readMail(api, id)),
      ),
      tool('read_attachment', TOOL_TEXTS.read_attachment, attachment, ({ account, id, name }) =>
        inAccount(account, (api) => readAttachments(api, id, downloadDir, name)),
      ),
      tool('send_mail', TOOL_TEXTS.send_mail, mail, (input) =>
        inAccount(input.account, async (api, email) => {
          // A mail is sent with just the files of this call, so the input's count is the right
          // one.
          const files = input.attachments?.length ?? 0
          // Has to succeed first: if it throws, the drafts stay and no change is reported.
          const { id } = await sendMail(api, input, email, cwd, attachGuard)
          const contentKey = contentKeyOf(input, email, files)
          // Delete drafts of the same mail, so that it is not sent twice. A failure to do so is harmless.
          for (const [draftId, draftKey] of drafted)
            if (draftKey === contentKey) await dropSentDraft(api, draftId, input.body).catch(() => {})
          // Comes after the drafts are dropped, so whoever reloads the mailbox on this no longer
          // finds them.
          changed()
          return RESULT_TEXTS.sent(email, id, files)
        }),
      ),
      tool('draft_mail', TOOL_TEXTS.draft_mail, draft, (input) =>
        inAccount(input.account, async (api, email) => {
          const saved = await draftMail(api, input, email, input.draftId, cwd, attachGuard)
          // Uses the saved draft's file count, not the input's: a rewrite without attachments
          // keeps, say, 1 file, and sending the mail with that file must still match. Setting the
          // same id again replaces the key of the older text.
          drafted.set(saved.id, contentKeyOf(input, email, saved.files))
          changed()
          return RESULT_TEXTS.drafted(email, saved)
        }),
      ),
      tool('trash_mail', TOOL_TEXTS.trash_mail, one, ({ account, id }) =>
        inAccount(account, async (api) => {
          await trashMail(api, id)
          // Only reached when Gmail accepted the request. The Drive tools do not call it, as they
          // leave the mailbox alone.
          changed()
          return RESULT_TEXTS.trashed
        }),
      ),
      tool('search_files', TOOL_TEXTS.search_files, searching, ({ account, query, max }) =>
        search(account, (api) => searchFiles(api, query, max)),
      ),
      tool('read_file', TOOL_TEXTS.read_file, one, ({ account, id }) =>
        inAccount(account, (api) => readFile(api, id, downloadDir)),
      ),
      tool('upload_file', TOOL_TEXTS.upload_file, upload, ({ account, path, name, folderId }) =>
        inAccount(account, (api) => uploadFile(api, path, { cwd, name, folderId })),
      ),
      tool('share_file', TOOL_TEXTS.share_file, share, ({ account, id, email, role }) =>
        inAccount(account, (api) =>
          shareFile(api, id, email, role).then(() => RESULT_TEXTS.shared(email, role)),
        ),
      ),
      tool('trash_file', TOOL_TEXTS.trash_file, one, ({ account, id }) =>
        inAccount(account, (api) => trashFile(api, id).then(() => RESULT_TEXTS.trashed)),
      ),
    ]
  })
}
