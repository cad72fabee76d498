import type { FilePart } from '@pelmoria/contract'

export const DRAFT_LINES = ['to', 'cc', 'bcc', 'subject'] as const
export type DraftField = (typeof DRAFT_LINES)[number] | 'body'

export interface EditedDraft extends Record<DraftField, string> {
  /** Of an existing draft. */
  draftId?: string
  /** Of a new reply: the message that it answers. */
  replyTo?: string
  files: FilePart[]
}

interface OpenEdit {
  /** As the edit found it. */
  draft: EditedDraft
  form: EditedDraft
  files: (FilePart | File)[]
}

/** By thread. They outlive the thread's view, which the list or another tab may take away at any time. */
export const openEdits = new Map<string, OpenEdit>()
