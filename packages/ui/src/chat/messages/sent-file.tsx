import type { FileRef } from '@pelmoria/contract'
import { useContext } from 'react'
import { formatBytes, saveFile } from '../../attachments'
import { useChange } from '../../client/use-change'
import { FileIcon, tooltip } from '../../kit'
import { UI } from '../../texts'
import { AttachmentContext } from './attachment-context'

/** A file that went with a message; a click saves it on this computer. */
export const SentFile = ({ file: { id, name, mediaType, size } }: { file: FileRef }) => {
  const client = useContext(AttachmentContext)
  const { change } = useChange(() => {}) // after a failure the person can press again
  const download = () =>
    change(async () => {
      if (!client) return
      const { data } = await client.call('attachment.file', { id })
      saveFile({ name, mediaType, data })
    })

  return (
    <button
      type="button"
      aria-label={UI.sentFile(name)}
      {...tooltip(name)}
      disabled={!client}
      onClick={download}
      className="flex h-8 max-w-full items-center gap-2 rounded-lg border border-border px-2.5 text-sm enabled:hover:bg-muted"
    >
      <FileIcon size={14} className="shrink-0 text-muted-foreground" />
      <span className="truncate">{name}</span>
      <span className="shrink-0 text-xs text-muted-foreground tabular-nums">{formatBytes(size)}</span>
    </button>
  )
}
