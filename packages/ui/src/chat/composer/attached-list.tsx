/*
 * Draws the attachments of an unsent message: pictures as thumbnails, uploads and small files as
 * rows. The lists come in as props, while a removal goes to `attachments`, which replaces its
 * lists, and is then reported through `onRemoved`. The memoised list renders again when a prop
 * changes identity, so a caller that passes a new `onRemoved` each time loses the benefit.
 */
import { base64Bytes } from '@pelmoria/contract'
import { memo } from 'react'
import { clockText, dataUrl, formatBytes } from '../../attachments'
import { FileIcon, rovingList, rovingStrip, tooltip, XIcon } from '../../kit'
import { UI } from '../../texts'
import type { Attached, Attachments, Upload } from './attachments'

type Props = Attached & {
  /**
   * Used for removals and to look up video frames. It stays the same object when its contents
   * change, so the lists must come in as props of their own to make the memoised component render.
   */
  attachments: Attachments
  /** Called after a removal. The pressed button had the focus and is gone, so the focus must be set again. */
  onRemoved: () => void
}

/**
 * The attachments of the message that is being written, each with a button to remove it. Memoised, since otherwise each
 * typed letter would process the data of the pictures again.
 */
export const AttachedList = memo(({ images, files, uploads, attachments, onRemoved }: Props) => (
  <>
    {images.length > 0 && (
      <ul ref={rovingStrip} aria-label={UI.pastedImages} className="flex flex-wrap gap-2 px-1 pt-1">
        {images.map((image, index) => {
          // Undefined for a picture that does not come from a video. Such a picture is named by
          // its position, counted from 1, and has no caption.
          const frame = attachments.frameOf(image)
          // Tests the frame and not its time, so a frame at second 0 keeps its caption.
          const at = frame && clockText(frame.at)
          return (
            <Thumbnail
              // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may be there twice
              key={index}
              src={dataUrl(image)}
              alt={at === undefined ? UI.pastedImage(index + 1) : UI.videoFrame(at)}
              caption={at}
              removeLabel={UI.removeImage(index + 1)}
              onRemove={() => {
                // Pictures are matched by identity, so this must be the object from the list; a
                // copy with equal data would remove nothing.
                attachments.removeImage(image)
                onRemoved()
              }}
            />
          )
        })}
      </ul>
    )}
    {files.length + uploads.length > 0 && (
      <ul ref={rovingList} aria-label={UI.attachedFiles} className="flex flex-col gap-1 px-1 pt-1">
        {uploads.map((upload) => (
          <FileRow
            key={upload.key}
            name={upload.name}
            state={uploadState(upload)}
            onRemove={() => {
              // A running upload is marked as cancelled and a finished one is dropped at the host.
              // The row goes at once in both cases.
              attachments.removeUpload(upload)
              onRemoved()
            }}
          />
        ))}
        {files.map((file, index) => (
          <FileRow
            // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be there twice
            key={index}
            name={file.name}
            state={formatBytes(base64Bytes(file.data))}
            onRemove={() => {
              attachments.removeFile(file)
              onRemoved()
            }}
          />
        ))}
      </ul>
    )}
  </>
))

/**
 * An upload has no `id` while it runs, so its progress is shown: 2 MB of 4 MB gives 50. Rounding
 * down keeps 100 back until everything is sent, and an empty file shows 0 instead of dividing by
 * zero.
 */
const uploadState = ({ id, sent, size }: Upload) =>
  id === undefined ? UI.uploading(size > 0 ? Math.floor((sent / size) * 100) : 0) : formatBytes(size)

type ThumbnailProps = {
  src: string
  alt: string
  caption?: string
  removeLabel: string
  onRemove: () => void
}

export const Thumbnail = ({ src, alt, caption, removeLabel, onRemove }: ThumbnailProps) => (
  <li className="relative size-16">
    <img src={src} alt={alt} className="size-full rounded-lg border border-border object-cover" />
    {caption !== undefined && (
      <span className="absolute bottom-1 left-1 rounded-lg bg-background/90 px-1 text-xs tabular-nums">
        {caption}
      </span>
    )}
    <button
      type="button"
      aria-label={removeLabel}
      {...tooltip(removeLabel)}
      onClick={onRemove}
      className="absolute -top-1.5 -right-1.5 grid size-5 place-items-center rounded-full border border-border bg-background text-muted-foreground hover:bg-muted hover:text-foreground"
    >
      <XIcon size={12} />
    </button>
  </li>
)

type FileRowProps = { name: string; state: string; removeLabel?: string; onRemove: () => void }

/**
 * The default label is built from `name`, which therefore has to come before it in the parameter
 * list.
 */
export const FileRow = ({ name, state, removeLabel = UI.removeFile(name), onRemove }: FileRowProps) => (
  <li className="flex h-8 items-center gap-2 rounded-lg bg-muted pr-1 pl-2.5 text-sm">
    <FileIcon size={14} className="shrink-0 text-muted-foreground" />
    <span {...tooltip(name)} className="truncate">
      {name}
    </span>
    <span className="ml-auto shrink-0 text-xs text-muted-foreground tabular-nums">{state}</span>
    <button
      type="button"
      aria-label={removeLabel}
      {...tooltip(removeLabel)}
      onClick={onRemove}
      className="grid size-6 shrink-0 place-items-center rounded-full text-muted-foreground hover:bg-selected hover:text-foreground"
    >
      <XIcon size={14} />
    </button>
  </li>
)
