// Gmail's resources, with only the fields that are used here.

export interface GmailPart {
  partId?: string
  mimeType?: string
  /** Empty unless the part is a file. */
  filename?: string
  headers?: { name: string; value: string }[]
  /** `data` is base64url. */
  body?: { size?: number; data?: string; attachmentId?: string }
  parts?: GmailPart[]
}

export interface MessageRef {
  id: string
  threadId: string
}

export interface GmailMessage extends MessageRef {
  labelIds?: string[]
  snippet?: string
  /** Milliseconds since the epoch. */
  internalDate?: string
  payload?: GmailPart
}

export interface GmailThread {
  id: string
  messages?: GmailMessage[]
}

/** A draft keeps its id; its message gets a new one with every write. */
export interface GmailDraft {
  id: string
  message?: MessageRef
}

export interface GmailLabel {
  id: string
  name: string
}

export interface HistoryPage {
  history?: { messagesAdded?: { message: GmailMessage }[] }[]
  historyId?: string
  nextPageToken?: string
}
