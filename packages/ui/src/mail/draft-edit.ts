import type { EngineClient, FilePart } from '@pelmoria/contract'
import { uploadFile } from '../attachments'
import { PageStore } from '../kit'
import { keptState, unsavedEdits } from '../unsaved'
import { UNSAVED_COPY } from '../unsaved/texts'
import { MAIL_UI } from './texts'

export const DRAFT_LINES = ['to', 'cc', 'bcc', 'subject'] as const
export type DraftField = (typeof DRAFT_LINES)[number] | 'body'

export interface EditedDraft extends Record<DraftField, string> {
  /** The id of an existing draft. */
  draftId?: string
  /** For an existing draft: the id of its message when it was opened. */
  messageId?: string
  /** For a new reply: the id of the message that it answers. */
  replyTo?: string
  files: FilePart[]
}

interface EditState {
  form: Record<DraftField, string>
  files: readonly (FilePart | File)[]
  busy?: 'uploading' | 'saving'
  problem?: string
  ended?: 'saved' | 'cancelled'
}

/** Edits that are unsaved or being saved, by thread and draft. */
const unfinishedEdits = new Map<string, DraftEdit>()

const openEdits = (thread: string) => [...unfinishedEdits.values()].filter((edit) => edit.thread === thread)

/** What is stored of an edit beyond the life of the window: its text and the files that the draft already had. */
interface KeptEdit {
  draft: EditedDraft
  form: EditState['form']
  files: FilePart[]
  /** The names of newly attached files. Their content is lost with the window. */
  added: string[]
}

/**
 * An edit of a draft. It outlives its editor, which can disappear at any time when the list or another tab opens.
 * Editors of the same draft share one edit: a save in one of them closes them all, so that no second draft is created.
 */
export class DraftEdit extends PageStore<EditState> {
  private constructor(
    readonly thread: string,
    /** The draft as it was when the edit began. */
    readonly draft: EditedDraft,
  ) {
    super({ form: draft, files: draft.files })
  }

  /** The unfinished edit in a thread, if there is one. Restores the stored edits if none is open. */
  static unfinishedIn(thread: string): DraftEdit | undefined {
    if (openEdits(thread).length === 0) {
      for (const { draft, form, files, added } of keptEdits(thread).get()) {
        const problem = added.length > 0 ? UNSAVED_COPY.missing(added) : undefined
        new DraftEdit(thread, draft).update({ form, files, problem })
      }
    }
    return openEdits(thread)[0]
  }

  static of(thread: string, draft: EditedDraft): DraftEdit {
    const edit = new DraftEdit(thread, draft)
    return unfinishedEdits.get(edit.key) ?? edit
  }

  get key(): string {
    return `${this.thread} ${this.draft.draftId ?? ''}`
  }

  write(field: DraftField, value: string): void {
    this.update({ form: { ...this.state.form, [field]: value } })
  }

  attach(files: Iterable<File>): void {
    this.update({ files: [...this.state.files, ...files] })
  }

  detach(at: number): void {
    this.update({ files: this.state.files.toSpliced(at, 1) })
  }

  /** Whether there are unsaved changes. */
  get changed(): boolean {
    const { form, files } = this.state
    return form !== this.draft || files !== this.draft.files
  }

  cancel(): void {
    this.end('cancelled')
  }

  /** Undoes a cancel. */
  undoCancel(): void {
    this.update({ ended: undefined })
  }

  async save(client: EngineClient, accountId: string): Promise<void> {
    if (this.state.busy) return
    // Only while the warning is shown may a save overwrite what someone else has changed.
    const isWarned = this.state.problem === MAIL_UI.conflict
    this.update({ busy: 'saving', problem: undefined })
    try {
      await this.store(client, accountId, isWarned)
      this.end('saved')
    } catch (error) {
      const problem = (error as Error).message
      this.set({ busy: undefined, problem })
      const name = this.state.form.subject || MAIL_UI.noSubject
      if (!this.hasSubscribers) unsavedEdits.add(problem, { name, kept: true })
    }
  }

  private async store(client: EngineClient, accountId: string, isWarned: boolean): Promise<void> {
    const { form, files } = this.state
    const { draftId, messageId, replyTo } = this.draft
    const keep = files.flatMap((file) => (file instanceof File ? [] : file.partId))
    const uploads: string[] = []
    for (const file of files.filter((one) => one instanceof File)) {
      this.set({ busy: 'uploading' })
      uploads.push(await uploadFile(client, file))
    }
    this.set({ busy: 'saving' })
    const { to, cc, bcc, subject, body } = form
    const { conflict } = await client.call('mailbox.saveDraft', {
      accountId,
      // Without `messageId` the engine does not check for a conflict.
      ...(draftId ? { draftId, ...(!isWarned && { messageId }) } : { replyTo }),
      to,
      ...(cc.trim() && { cc }),
      ...(bcc.trim() && { bcc }),
      subject,
      body,
      ...((keep.length < this.draft.files.length || uploads.length > 0) && { keep }),
      ...(uploads.length > 0 && { uploads }),
    })
    if (conflict) throw new Error(MAIL_UI.conflict)
  }

  private update(changes: Partial<EditState>): void {
    unfinishedEdits.set(this.key, this)
    this.set(changes)
    storeOpenEdits(this.thread)
  }

  private end(ended: EditState['ended']): void {
    if (unfinishedEdits.get(this.key) === this) unfinishedEdits.delete(this.key)
    storeOpenEdits(this.thread)
    this.set({ ended })
  }
}

const keptEdits = (thread: string) => keptState<KeptEdit[]>(`${thread}:mail`, [])

const storeOpenEdits = (thread: string): void => {
  const edits = openEdits(thread).map(({ draft, state: { form, files } }): KeptEdit => {
    const own = files.flatMap((file) => (file instanceof File ? [] : file))
    const added = files.flatMap((file) => (file instanceof File ? file.name : []))
    return { draft, form, files: own, added }
  })
  keptEdits(thread).set(edits)
}
