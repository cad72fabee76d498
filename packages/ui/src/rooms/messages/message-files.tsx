import { type RoomFileEntry, type RoomMessageView, roomFileSize, roomFilesExpired } from '@pelmoria/contract'
import { createContext, useContext, useState } from 'react'
import { useChange } from '../../client/use-change'
import { classes, DownloadIcon, FileIcon, IconButton, tooltip } from '../../kit'
import { ROOM } from '../texts'

/** Downloads a file of a message. Null if the room provides no download addresses. */
export const RoomFileContext = createContext<((messageId: string, index: number) => Promise<void>) | null>(
  null,
)

type Props = { message: RoomMessageView; mine?: boolean }

export const MessageFiles = ({ message: { id, files = [], createdAt, uploading }, mine = false }: Props) => {
  if (files.length === 0) return null
  const expired = uploading === undefined && roomFilesExpired(createdAt, Date.now())
  return (
    <fieldset
      aria-label={ROOM.files(files.length)}
      className={classes('flex max-w-full min-w-0 flex-wrap gap-2', mine && 'justify-end')}
    >
      {files.map((file, index) => (
        <Chip
          key={String(index)}
          messageId={id}
          index={index}
          file={file}
          expired={expired}
          progress={uploading}
        />
      ))}
    </fieldset>
  )
}

type ChipProps = {
  messageId: string
  index: number
  file: RoomFileEntry
  expired: boolean
  progress?: number
}

const Chip = ({ messageId, index, file: { name, size }, expired, progress }: ChipProps) => {
  const download = useContext(RoomFileContext)
  const [failure, setFailure] = useState<string | null>(null)
  const { busy, change } = useChange(setFailure, ({ message }) =>
    message === 'expired' ? ROOM.fileExpired : ROOM.downloadFailed,
  )
  const percent = progress === undefined ? undefined : Math.floor(progress * 100)
  const state = percent === undefined ? failure : ROOM.fileUploading(percent)
  const note = expired ? ROOM.fileExpired : state

  return (
    <div className="relative flex h-12 w-60 max-w-full items-center gap-2.5 overflow-hidden rounded-xl border pr-2 pl-3">
      <FileIcon size={18} className="shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <p {...tooltip(name)} className={classes('truncate text-sm', expired && 'text-muted-foreground')}>
          {name}
        </p>
        <p
          className={classes(
            'truncate text-xs tabular-nums',
            note === ROOM.downloadFailed ? 'text-danger' : 'text-muted-foreground',
          )}
        >
          {roomFileSize(size)}
          {note && ` · ${note}`}
        </p>
      </div>
      {download && !expired && percent === undefined && (
        <IconButton
          label={ROOM.download(name)}
          aria-disabled={busy}
          onClick={() => change(() => download(messageId, index))}
          className="aria-disabled:opacity-50"
        >
          <DownloadIcon size={16} />
        </IconButton>
      )}
      {percent !== undefined && (
        <div className="absolute bottom-0 left-0 h-0.5 bg-accent-text" style={{ width: `${percent}%` }} />
      )}
    </div>
  )
}
