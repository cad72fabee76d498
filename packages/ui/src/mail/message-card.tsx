import type { EngineClient, FilePart, MailThreadMessage } from '@pelmoria/contract'
import { type ReactNode, useState } from 'react'
import { formatBytes, saveFile } from '../attachments'
import { WrittenText } from '../chat/markdown/written-text'
import { Button, classes, DownloadIcon, Notice, useToday } from '../kit'
import { personName, senderAddress, shortDate } from './mail-format'
import { MAIL_UI } from './texts'

/** Two lines hold at most this many characters, even narrow ones. */
const MAX_CHARS_IN_TWO_LINES = 1000

interface Props {
  client: EngineClient
  accountId: string
  message: MailThreadMessage
  startsOpen: boolean
  /** The buttons for a draft. */
  children: ReactNode
}

const headerName = ({ draft, mine, from, to }: MailThreadMessage): string => {
  if (draft) return `${MAIL_UI.draft} · ${personName(to) || MAIL_UI.noTo}`
  return mine ? MAIL_UI.me : personName(from)
}

const recipients = ({ to, cc, bcc }: MailThreadMessage): string =>
  [MAIL_UI.toPrefix + to, cc && `${MAIL_UI.cc}: ${cc}`, bcc && `${MAIL_UI.bcc}: ${bcc}`]
    .filter(Boolean)
    .join(' · ')

export const MessageCard = ({ client, accountId, message, startsOpen, children }: Props) => {
  const today = useToday()
  const [open, setOpen] = useState(startsOpen)
  const own = message.mine || message.draft
  return (
    <article
      className={classes(
        'flex flex-col gap-2 rounded-xl border p-3 text-sm',
        own ? 'ml-6' : 'mr-6',
        message.draft && 'border-dashed',
      )}
    >
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex items-baseline gap-2 text-left"
      >
        <span className="truncate font-semibold">{headerName(message)}</span>
        <span className="ml-auto shrink-0 text-xs text-muted-foreground">
          {shortDate(message.date, today)}
        </span>
      </button>
      {open && (own ? message.to : senderAddress(message.from)) && (
        <p className="text-xs text-muted-foreground wrap-anywhere">
          {own ? recipients(message) : senderAddress(message.from)}
        </p>
      )}
      {open ? (
        <div>
          <WrittenText text={message.text} />
        </div>
      ) : (
        <p className="line-clamp-2 wrap-anywhere text-muted-foreground">
          {message.text.slice(0, MAX_CHARS_IN_TWO_LINES)}
        </p>
      )}
      {open && message.attachments.length > 0 && (
        <FileList client={client} accountId={accountId} message={message} />
      )}
      {children}
    </article>
  )
}

const FileList = ({ client, accountId, message }: Pick<Props, 'client' | 'accountId' | 'message'>) => {
  const [fetching, setFetching] = useState<string[]>([])
  const [problem, setProblem] = useState<string>()
  const download = async ({ partId }: FilePart) => {
    setProblem(undefined)
    setFetching((ids) => [...ids, partId])
    await client
      .call('mailbox.attachment', { accountId, messageId: message.id, partId })
      .then(({ name, mimeType, data }) => saveFile({ name, mediaType: mimeType, data }))
      .catch((error: Error) => setProblem(error.message))
    setFetching((ids) => ids.filter((id) => id !== partId))
  }
  return (
    <>
      <ul aria-label={MAIL_UI.files} className="flex flex-wrap gap-x-3 gap-y-1.5">
        {message.attachments.map((file) => (
          <li key={file.partId} className="flex items-center gap-1.5">
            <Button
              size="sm"
              aria-label={MAIL_UI.download(file.name)}
              disabled={fetching.includes(file.partId)}
              onClick={() => download(file)}
            >
              <span className="max-w-40 truncate">{file.name}</span>
              <DownloadIcon size={13} />
            </Button>
            <span className="text-xs text-muted-foreground">{formatBytes(file.size)}</span>
          </li>
        ))}
      </ul>
      {problem !== undefined && <Notice tone="failed">{problem}</Notice>}
    </>
  )
}
