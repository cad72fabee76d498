// The plain requests of the Gmail API.
import { randomBytes } from 'node:crypto'
import { call, type GoogleApiHandle, json, multipart, pageSize, post, queryOf, segment } from '../google-api'
import { inUtf8 } from './in-utf8'
import { withLocalDays } from './local-days'
import type {
  GmailDraft,
  GmailLabel,
  GmailMessage,
  GmailPart,
  GmailThread,
  HistoryPage,
  MessageRef,
} from './records'

const BASE = 'https://gmail.googleapis.com/gmail/v1/users/me'
/**
 * Used by `putMessage` for mail with files, where the bytes follow the JSON instead of being
 * inside it.
 */
const UPLOAD_BASE = 'https://gmail.googleapis.com/upload/gmail/v1/users/me'
/**
 * With 500 drafts a page, this sets the limit of 2,500 in `allDrafts`.
 */
const DRAFT_PAGES = 5

type Api = GoogleApiHandle

/**
 * `headers` matters for the format "metadata", where it limits which headers come back. `queryOf`
 * repeats the parameter for each name and leaves it out for an empty list.
 */
export const getMessage = async (
  api: Api,
  id: string,
  format: 'full' | 'metadata' | 'minimal',
  headers: readonly string[] = [],
) =>
  inUtf8(
    await json<GmailMessage>(
      api,
      `${BASE}/messages/${segment(id)}${queryOf({ format, metadataHeaders: headers })}`,
    ),
  )

/**
 * Returns the answer as it came, without the `inUtf8` step of `getMessage` and `getThreadFull`.
 */
export const getThread = async (api: Api, id: string, headers: readonly string[] = []) =>
  json<GmailThread>(
    api,
    `${BASE}/threads/${segment(id)}${queryOf({ format: 'metadata', metadataHeaders: headers })}`,
  )

export const getThreadFull = async (api: Api, id: string) => {
  const { messages = [] } = await json<GmailThread>(api, `${BASE}/threads/${segment(id)}?format=full`)
  // `Promise.all` keeps the order of the messages; `readThread` takes the subject from the first
  // one.
  return Promise.all(messages.map(inUtf8))
}

/** The bytes of a file part. Its attachment id is valid only together with the read that returned it. */
export const partBytes = async (api: Api, messageId: string, { body = {} }: GmailPart): Promise<Buffer> => {
  // Small parts can carry their data inline, which saves a request. Without data and attachment
  // id, the result is an empty buffer.
  const { data = '' } =
    body.data || !body.attachmentId
      ? body
      : await json<{ data?: string }>(
          api,
          `${BASE}/messages/${segment(messageId)}/attachments/${segment(body.attachmentId)}`,
        )
  return Buffer.from(data, 'base64url')
}

/**
 * The answer has `messages` or `drafts`, depending on `kind`, and Gmail leaves the list out when
 * nothing matches. Callers therefore fall back to an empty list.
 */
const list = (api: Api, kind: 'messages' | 'drafts', members: Parameters<typeof queryOf>[0]) =>
  json<{ messages?: MessageRef[]; drafts?: GmailDraft[]; nextPageToken?: string }>(
    api,
    `${BASE}/${kind}${queryOf(members)}`,
  )

/**
 * If nothing is left of the query, `q` becomes undefined and `queryOf` drops it, so the list is
 * unfiltered. The same happens to `pageToken` on the first page.
 */
const listParams = (query: string, max: number, pageToken?: string) => ({
  maxResults: pageSize(max, 50),
  q: withLocalDays(query.trim()) || undefined,
  pageToken,
})

export const listInLabel = async (
  api: Api,
  label: string,
  query: string,
  max: number,
  pageToken?: string,
) => {
  const page = await list(api, 'messages', { labelIds: label, ...listParams(query, max, pageToken) })
  // `next` is undefined on the last page; otherwise it is the `pageToken` for the following call.
  return { refs: page.messages ?? [], next: page.nextPageToken }
}

export const listDrafts = async (api: Api, query: string, max: number, pageToken?: string) => {
  const page = await list(api, 'drafts', listParams(query, max, pageToken))
  return { drafts: page.drafts ?? [], next: page.nextPageToken }
}

/**
 * Reads one page only, so matches beyond `max`, or beyond 500, are not returned.
 */
export const listMessageIds = async (api: Api, query: string, max: number): Promise<MessageRef[]> =>
  (await list(api, 'messages', { q: withLocalDays(query), maxResults: pageSize(max, 500) })).messages ?? []

/** Fails with 404 when the history id is too old. */
export const listHistory = (api: Api, startHistoryId: string, pageToken?: string) =>
  json<HistoryPage>(
    api,
    `${BASE}/history${queryOf({ startHistoryId, historyTypes: 'messageAdded', maxResults: 500, pageToken })}`,
  )

/**
 * The `historyId` is the mailbox's current one and can serve as a start for `listHistory`.
 */
export const getProfile = (api: Api) => json<{ historyId: string }>(api, `${BASE}/profile`)

export const listLabels = async (api: Api): Promise<GmailLabel[]> =>
  (await json<{ labels?: GmailLabel[] }>(api, `${BASE}/labels`)).labels ?? []

/** Creates a label that Gmail's own pages do not show. */
export const createLabel = (api: Api, name: string) =>
  json<GmailLabel>(
    api,
    `${BASE}/labels`,
    post({ name, labelListVisibility: 'labelHide', messageListVisibility: 'hide' }),
  )

export const deleteLabel = async (api: Api, id: string): Promise<void> => {
  // Gmail answers a deletion with an empty body, which `json` could not parse. So `call` is used,
  // here and in `deleteDraft`.
  await call(api, `${BASE}/labels/${segment(id)}`, { method: 'DELETE' })
}

export const trashMail = async (api: Api, id: string): Promise<void> => {
  await json(api, `${BASE}/messages/${segment(id)}/trash`, { method: 'POST' })
}

/**
 * The minimal format is enough to learn the id of the draft's current message, which
 * `draftMessage` then reads for its headers.
 */
export const getDraft = async (api: Api, id: string) =>
  json<GmailDraft>(api, `${BASE}/drafts/${segment(id)}?format=minimal`)

/** `raw` comes from `buildMime`. */
export const createDraft = (api: Api, raw: string, threadId?: string) =>
  json<GmailDraft>(api, `${BASE}/drafts`, post({ message: { raw, threadId } }))

/**
 * Replaces the whole message, so files that `raw` lacks are gone from the draft. `method` must
 * follow the spread, or the POST from `post` would win.
 */
export const updateDraft = async (api: Api, id: string, raw: string, threadId?: string) =>
  json<GmailDraft>(api, `${BASE}/drafts/${segment(id)}`, {
    ...post({ id, message: { raw, threadId } }),
    method: 'PUT',
  })

/**
 * Returns the sent message, whose id is not the draft's id.
 */
export const sendDraft = (api: Api, id: string) => json<MessageRef>(api, `${BASE}/drafts/send`, post({ id }))

export const deleteDraft = async (api: Api, id: string): Promise<void> => {
  await call(api, `${BASE}/drafts/${segment(id)}`, { method: 'DELETE' })
}

/** Reads up to 2,500 drafts. */
export const allDrafts = async (api: Api): Promise<GmailDraft[]> => {
  const drafts: GmailDraft[] = []
  let pageToken: string | undefined
  for (let pages = 0; pages < DRAFT_PAGES; pages++) {
    const page = await list(api, 'drafts', { maxResults: 500, pageToken })
    drafts.push(...(page.drafts ?? []))
    pageToken = page.nextPageToken
    // Ends at the last page. If the page limit ends the loop first, the remaining drafts are left
    // out without an error, and `threadDrafts` does not find them either.
    if (!pageToken) break
  }
  return drafts
}

/** The draft ids of a thread by message id. */
export const threadDrafts = async (api: Api, threadId: string): Promise<Map<string, string>> =>
  new Map(
    (await allDrafts(api)).flatMap(({ id, message }) =>
      message?.threadId === threadId ? [[message.id, id]] : [],
    ),
  )

/** Sends a message, makes a new draft of it, or replaces a draft's message. Returns the id of the sent message or draft. */
export const putMessage = async (
  api: Api,
  where: 'send' | { draftId?: string },
  bytes: Buffer,
  threadId: string | undefined,
  withFiles: boolean,
): Promise<{ id: string }> => {
  const id = where === 'send' ? undefined : where.draftId
  // 'send' gives POST /messages/send, `{}` gives POST /drafts, and `{ draftId: 'r1' }` gives PUT
  // /drafts/r1.
  const path = where === 'send' ? '/messages/send' : id ? `/drafts/${segment(id)}` : '/drafts'
  const method = id ? 'PUT' : 'POST'
  // Sending takes the message itself, while drafts wrap it. An undefined `id` disappears when the
  // JSON is written.
  const resource = (message: object) => (where === 'send' ? message : { id, message })
  if (!withFiles) {
    // Base64 makes the mail about a third larger, which matters little without files.
    return json(api, BASE + path, {
      ...post(resource({ threadId, raw: bytes.toString('base64url') })),
      method,
    })
  }
  // The boundary must not occur in the mail's bytes, so it ends in 24 random hex digits. The
  // metadata carries only the thread, because the mail itself is the second part.
  const upload = multipart(
    `pelmoria${randomBytes(12).toString('hex')}`,
    resource({ threadId }),
    'message/rfc822',
    bytes,
  )
  // `method` comes last here too, since `multipart` sets POST and replacing a draft needs PUT.
  return json(api, `${UPLOAD_BASE}${path}?uploadType=multipart`, { ...upload, method })
}
