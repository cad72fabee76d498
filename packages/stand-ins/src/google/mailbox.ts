/*
 * Keeps one account's mails, drafts, labels and history in memory. Every new message, whether
 * received, sent or drafted, goes through `addMail`, which parses it, raises the history counter
 * and records it. A draft has its own id that points to a mail also stored under its mail id, so
 * both maps must change together. Sending a draft stores a new mail and then removes the draft.
 * Lookups with an unknown id throw a 404 refusal.
 */
import { randomBytes } from 'node:crypto'
import { notFound, refuse } from './errors'
import { headerOf, leavesOf, type MailFields, type MimePart, parseMime, plainTextOf, writeMime } from './mime'

export interface StoredMail {
  id: string
  threadId: string
  labelIds: string[]
  /**
   * The counter's value when the mail was added. Later label changes don't raise it.
   */
  historyId: number
  at: number
  /** The message exactly as received. */
  raw: Buffer
  /**
   * Parsed from `raw`, but may have a Date and Message-ID header that `raw` lacks.
   */
  mime: MimePart
}

/** A mail as MIME text in `raw`, or as separate fields. */
export interface NewMail extends MailFields {
  raw?: string | Buffer
  /**
   * Without it, the mail starts a thread whose id is the mail's own id.
   */
  threadId?: string
  /** ["INBOX", "UNREAD"] by default. */
  labels?: string[]
  /**
   * Milliseconds since the epoch; the current time by default.
   */
  at?: number
}

const SYSTEM_LABELS = ['INBOX', 'SENT', 'DRAFT', 'TRASH', 'SPAM', 'UNREAD']
const DAY_MS = 86_400_000

/** A number is a time in seconds. For a date, Gmail uses midnight in California, wherever the account's owner lives. */
const searchedTime = (value: string): number =>
  /^\d+$/.test(value) ? Number(value) * 1000 : Date.parse(`${value.replaceAll('/', '-')}T00:00-08:00`)

const newId = () => randomBytes(8).toString('hex')

/** The fields of a mail that tests check. */
const summary = ({ id, threadId, raw, mime }: StoredMail) => ({
  id,
  threadId,
  raw,
  to: headerOf(mime, 'To'),
  subject: headerOf(mime, 'Subject'),
  text: plainTextOf(mime),
  files: leavesOf(mime).flatMap(({ filename }) => filename || []),
  header: (name: string) => headerOf(mime, name),
})

/** One account's Gmail. */
export class Mailbox {
  historyId = 1000
  labels = SYSTEM_LABELS.map((id) => ({ id, name: id, type: 'system' }))
  private readonly mails = new Map<string, StoredMail>()
  /**
   * By draft id, not by mail id.
   */
  private readonly draftMails = new Map<string, StoredMail>()
  private readonly sentMails: StoredMail[] = []
  /**
   * Copies of the mails as they were when added. Deleting a mail does not remove its entry.
   */
  private history: StoredMail[] = []
  /**
   * The lowest start id that `addedSince` still accepts.
   */
  private historyFrom = 0

  constructor(
    readonly email: string,
    private readonly now: () => number,
  ) {}

  addMail({ raw, threadId, labels = ['INBOX', 'UNREAD'], at = this.now(), ...fields }: NewMail): StoredMail {
    const id = newId()
    // `raw` takes precedence over separate fields. The account is the default recipient, but an
    // explicit undefined in the fields overrides it.
    const bytes = Buffer.from(raw ?? writeMime({ to: this.email, ...fields }))
    const mime = parseMime(bytes)
    const added = { Date: new Date(at).toUTCString(), 'Message-ID': `<${id}@mail.example.com>` }
    // Fills in missing headers in the parsed form only, so `raw` keeps its exact bytes. An empty
    // header counts as missing.
    for (const [name, value] of Object.entries(added))
      if (!headerOf(mime, name)) mime.headers.push({ name, value })
    const mail = {
      id,
      threadId: threadId ?? id,
      labelIds: labels,
      historyId: ++this.historyId,
      at,
      raw: bytes,
      mime,
    }
    this.mails.set(id, mail)
    // The copy keeps the labels from the time of adding, because `trash` assigns a new array to
    // the stored mail instead of changing the shared one.
    this.history.push({ ...mail })
    return mail
  }

  /** Mails that were sent through the API, oldest first. */
  sent = () => this.sentMails.map(summary)

  /** Oldest first. */
  drafts = () => [...this.draftMails].map(([draftId, mail]) => ({ draftId, ...summary(mail) }))

  /** From now on, history requests fail for every id returned so far. */
  forgetHistory(): void {
    this.history = []
    // The counter must rise as well, so that the latest id becomes too old. After 1003 both values
    // are 1004: a start at 1003 is refused, and one at 1004 returns an empty list.
    this.historyFrom = ++this.historyId
  }

  addLabel(name: string) {
    if (this.labels.some((label) => label.name === name)) refuse(409, 'Label name exists or conflicts')
    const label = { id: `Label_${newId()}`, name, type: 'user' }
    this.labels.push(label)
    return label
  }

  deleteLabel(id: string): void {
    if (!this.labels.some((label) => label.id === id)) notFound()
    this.labels = this.labels.filter((label) => label.id !== id)
  }

  mail = (id: string): StoredMail => this.mails.get(id) ?? notFound()

  draft = (id: string): StoredMail => this.draftMails.get(id) ?? notFound()

  /** Oldest first. */
  thread(id: string): StoredMail[] {
    const mails = [...this.mails.values()].filter(({ threadId }) => threadId === id)
    // A thread exists only through its mails, so one without mails is not found. Trashed mails are
    // included.
    return mails.length > 0 ? mails.sort((a, b) => a.at - b.at) : notFound()
  }

  /**
   * Newest first, without the trash. Supports "in:", "is:", "from:", "to:", "subject:", "newer_than:" in days,
   * "after:", "before:" and plain words.
   */
  search(query: string): StoredMail[] {
    const terms = query.toLowerCase().split(/\s+/).filter(Boolean)
    return [...this.mails.values()]
      .filter((mail) => !mail.labelIds.includes('TRASH') && terms.every((term) => this.matches(mail, term)))
      .sort((a, b) => b.at - a.at || b.historyId - a.historyId)
  }

  addedSince(historyId: number): StoredMail[] {
    return historyId < this.historyFrom
      ? notFound()
      : this.history.filter((mail) => mail.historyId > historyId)
  }

  trash(id: string): StoredMail {
    const mail = this.mail(id)
    // Removes an existing TRASH label before adding it, so trashing twice leaves just one. Other
    // labels, such as UNREAD, stay.
    mail.labelIds = [...mail.labelIds.filter((label) => label !== 'INBOX' && label !== 'TRASH'), 'TRASH']
    return mail
  }

  send(raw: Buffer, threadId?: string): StoredMail {
    const mime = parseMime(raw)
    // Checked before anything is stored, so a refused message leaves no trace in the mailbox.
    if (!['To', 'Cc', 'Bcc'].some((name) => headerOf(mime, name))) refuse(400, 'Recipient address required')
    const mail = this.addMail({ raw, threadId, labels: ['SENT'] })
    this.sentMails.push(mail)
    return mail
  }

  /** Creates a draft, or replaces the message of an existing one. Returns the draft's id. */
  writeDraft({ draftId, ...mail }: NewMail & { draftId?: string }): string {
    // The replacement gets a new mail id while the draft id stays. An unknown draft id is refused
    // here, before any change.
    if (draftId) this.mails.delete(this.draft(draftId).id)
    const id = draftId ?? `r${newId()}`
    // The explicit undefined for `to` cancels the default recipient of `addMail`, so a draft
    // without one isn't addressed to its owner. `labels` comes last so that the caller can't
    // override it.
    this.draftMails.set(id, this.addMail({ from: this.email, to: undefined, ...mail, labels: ['DRAFT'] }))
    return id
  }

  deleteDraft(id: string): void {
    // The draft entry must still exist here, as it leads to the mail's id.
    this.mails.delete(this.draft(id).id)
    this.draftMails.delete(id)
  }

  sendDraft(id: string): StoredMail {
    const { raw, threadId } = this.draft(id)
    // Sends first: if the recipient is missing, the refusal leaves the draft in place.
    const sent = this.send(raw, threadId)
    this.deleteDraft(id)
    return sent
  }

  private matches({ labelIds, at, mime }: StoredMail, term: string): boolean {
    // A term without a known prefix leaves `key` undefined and is searched as plain text, colon
    // included.
    const [, key, value = ''] = /^(in|is|from|to|subject|newer_than|after|before):(.+)/.exec(term) ?? []
    // The search lowercased the term, while system label ids are in upper case.
    if (key === 'in' || key === 'is') return labelIds.includes(value.toUpperCase())
    // `parseInt` ignores the unit, so "2d" gives 2 days, or 172,800,000 ms.
    if (key === 'newer_than') return at > this.now() - Number.parseInt(value, 10) * DAY_MS
    // The start is inclusive and the end below is exclusive. "after:2024/05/01" begins at 08:00
    // UTC on that day.
    if (key === 'after') return at >= searchedTime(value)
    if (key === 'before') return at < searchedTime(value)
    if (key) return headerOf(mime, key).toLowerCase().includes(value)
    // An attachment is searched by its filename only, other parts by their content as UTF-8.
    const texts = leavesOf(mime).map(({ filename, data }) => filename || data.toString())
    return [...['From', 'To', 'Subject'].map((name) => headerOf(mime, name)), ...texts].some((text) =>
      text.toLowerCase().includes(term),
    )
  }
}
