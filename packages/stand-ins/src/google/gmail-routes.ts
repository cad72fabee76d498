/*
 * Translates Gmail's REST paths into calls on a `Mailbox` and shapes the results as Gmail's JSON.
 * The route tables use short paths and receive the mailbox as an argument; `gmailRoutes` adds the
 * base path and picks the mailbox anew for each request. Routes that write a message share one
 * reader for JSON and upload bodies. The views are built from the parsed MIME tree, and part
 * numbers in attachment ids lead back into that tree.
 */
import { randomBytes } from 'node:crypto'
import type { Fields, Request, Routes } from '../cloud/http'
import { notFound } from './errors'
import type { Mailbox, StoredMail } from './mailbox'
import { type MimePart, plainTextOf } from './mime'
import { idAfter, uploadOf } from './requests'

const BASE = '/gmail/v1/users/me'

/**
 * Numbers parts by their position: the root has "", its children "0" and "1", and the first child
 * of "1" has "1.0". A part with a filename gets an attachment id instead of inline data. The id's
 * random prefix changes with every view, but the part number after the underscore stays, and that
 * is what the attachment route reads.
 */
const partView = ({ mimeType, filename, headers, data, parts }: MimePart, partId = ''): Fields => ({
  partId,
  mimeType,
  filename,
  headers,
  body: filename
    ? { size: data.length, attachmentId: `${randomBytes(6).toString('hex')}_${partId}` }
    : { size: data.length, ...(data.length > 0 && { data: data.toString('base64url') }) },
  ...(parts.length > 0 && {
    parts: parts.map((part, at) => partView(part, partId ? `${partId}.${at}` : `${at}`)),
  }),
})

const refOf = ({ id, threadId }: StoredMail) => ({ id, threadId })
const labelledRef = (mail: StoredMail) => ({ ...refOf(mail), labelIds: mail.labelIds })

/**
 * Shortens before escaping, so the cut can't split an entity such as &amp;amp;. The escaped result
 * can therefore be longer than 200 characters.
 */
const snippetOf = ({ mime }: StoredMail): string =>
  plainTextOf(mime)
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 200)
    .replace(
      /[&<>"']/g,
      (sign) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' })[sign] ?? '&#39;',
    )

const messageView = (mail: StoredMail, query: URLSearchParams) => {
  const format = query.get('format') ?? 'full'
  const wanted = query.getAll('metadataHeaders').map((name) => name.toLowerCase())
  const { mimeType, headers } = mail.mime
  // Without `metadataHeaders`, all headers are kept. Names are compared in lower case.
  const named = headers.filter(({ name }) => wanted.length === 0 || wanted.includes(name.toLowerCase()))
  // Only "full" and "metadata" add a payload; any other format returns just the common fields.
  return {
    ...labelledRef(mail),
    snippet: snippetOf(mail),
    historyId: String(mail.historyId),
    internalDate: String(mail.at),
    ...(format === 'full' && { payload: partView(mail.mime) }),
    ...(format === 'metadata' && { payload: { mimeType, headers: named } }),
  }
}

/** One page of a list. As in Gmail, the field is missing when the list is empty. */
const page = (name: string, entries: unknown[], query: URLSearchParams) => {
  // The page token is the offset of the next entry. With 250 entries and 100 per page, the tokens
  // are "100" and "200", and the last page has 50 entries and no token.
  const from = Number(query.get('pageToken') ?? 0)
  const to = from + Number(query.get('maxResults') ?? 100)
  return {
    ...(entries.length > from && { [name]: entries.slice(from, to) }),
    ...(entries.length > to && { nextPageToken: String(to) }),
  }
}

/** The message to send or to store as a draft, from JSON or from an upload. */
const outgoingMail = (request: Request) => {
  const upload = request.path.startsWith('/upload/') ? uploadOf(request) : undefined
  const resource = upload?.resource ?? request.body
  // Drafts wrap the message in `message`, while a send request has its fields at the top level.
  // Both forms are accepted.
  const { raw = '', threadId } = (resource.message ?? resource) as { raw?: string; threadId?: string }
  // An upload carries the message as its media part, so `raw` in the JSON counts only without an
  // upload. The thread comes from the JSON in both cases.
  return { raw: upload?.media.data ?? Buffer.from(raw, 'base64url'), threadId }
}

type GmailRoute = (box: Mailbox, request: Request) => unknown

const writeDraft: GmailRoute = (box, request) => {
  // Serves both creating and replacing. A POST path ends at "drafts", so `idAfter` returns an
  // empty string; it must become undefined, or the mailbox would look for a draft to keep under
  // that id.
  const id = box.writeDraft({ ...outgoingMail(request), draftId: idAfter(request, 'drafts') || undefined })
  return { id, message: labelledRef(box.draft(id)) }
}

/** These routes also exist under "/upload". */
const WRITES: Record<string, GmailRoute> = {
  'POST /messages/send': (box, request) => {
    const { raw, threadId } = outgoingMail(request)
    return labelledRef(box.send(raw, threadId))
  },
  'POST /drafts': writeDraft,
  'PUT /drafts/*': writeDraft,
}

const OTHERS: Record<string, GmailRoute> = {
  'GET /profile': (box) => ({ emailAddress: box.email, historyId: String(box.historyId) }),
  'GET /labels': (box) => ({ labels: box.labels }),
  'POST /labels': (box, { body }) => box.addLabel(String(body.name)),
  'DELETE /labels/*': (box, request) => box.deleteLabel(idAfter(request, 'labels')),
  'GET /messages': (box, { query }) => {
    // A mail must have every requested label.
    const labels = query.getAll('labelIds')
    const found = box
      .search(query.get('q') ?? '')
      .filter((mail) => labels.every((id) => mail.labelIds.includes(id)))
    return page('messages', found.map(refOf), query)
  },
  'GET /messages/*': (box, request) => messageView(box.mail(idAfter(request, 'messages')), request.query),
  'GET /messages/*/attachments/*': (box, request) => {
    // Drops the random prefix and walks down the tree: an id ending in "_1.0" leads to the first
    // child of the root's second part. Nothing after the underscore means the root itself, hence
    // the filter for empty steps.
    const steps = idAfter(request, 'attachments').replace(/^.*_/, '').split('.').filter(Boolean)
    const { mime } = box.mail(idAfter(request, 'messages'))
    const { data } = steps.reduce((part, at) => part.parts[Number(at)] ?? notFound(), mime)
    return { size: data.length, data: data.toString('base64url') }
  },
  'POST /messages/*/trash': (box, request) => labelledRef(box.trash(idAfter(request, 'messages'))),
  'GET /threads/*': (box, request) => {
    const id = idAfter(request, 'threads')
    return { id, messages: box.thread(id).map((mail) => messageView(mail, request.query)) }
  },
  'GET /drafts': (box, { query }) => {
    // The search returns mails, which have other ids than their drafts. This map both selects the
    // drafts and gives back their draft ids.
    const draftIds = new Map(box.drafts().map(({ id, draftId }) => [id, draftId]))
    const found = box.search(query.get('q') ?? '').filter(({ id }) => draftIds.has(id))
    return page(
      'drafts',
      found.map((mail) => ({ id: draftIds.get(mail.id), message: refOf(mail) })),
      query,
    )
  },
  'GET /drafts/*': (box, request) => {
    const id = idAfter(request, 'drafts')
    return { id, message: messageView(box.draft(id), request.query) }
  },
  'DELETE /drafts/*': (box, request) => box.deleteDraft(idAfter(request, 'drafts')),
  'POST /drafts/send': (box, { body }) => labelledRef(box.sendDraft(String(body.id))),
  'GET /history': (box, { query }) => {
    // The start id itself is excluded. A missing parameter counts as 0.
    const added = box
      .addedSince(Number(query.get('startHistoryId')))
      .map((mail) => ({ id: String(mail.historyId), messagesAdded: [{ message: labelledRef(mail) }] }))
    // The mailbox's current id is sent even when nothing was added, so a client has a starting
    // point for its next request.
    return { ...page('history', added, query), historyId: String(box.historyId) }
  },
}

export const gmailRoutes = (mailboxOf: (request: Request) => Mailbox): Routes => {
  // Only the first space is replaced, the one between method and path: "GET /labels" becomes "GET
  // /gmail/v1/users/me/labels".
  const routesUnder = (base: string, routes: Record<string, GmailRoute>) =>
    Object.entries(routes).map(([key, route]) => [
      key.replace(' ', ` ${base}`),
      (request: Request) => route(mailboxOf(request), request),
    ])
  return Object.fromEntries([
    ...routesUnder(BASE, { ...WRITES, ...OTHERS }),
    ...routesUnder(`/upload${BASE}`, WRITES),
  ])
}
