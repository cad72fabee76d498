/*
 * Gives the selected picture element a new source, either from a file or from the design's own
 * pictures. A dropped file and a chosen one both end in `onFile`, while a click on a thumbnail
 * hands its `src` to `onPick`. The parent loads the list, uploads and writes the change, so the
 * only state kept here is the highlight of the drop area.
 */
import { type DesignAsset, IMAGE_TYPES } from '@pelmoria/contract'
import { type DragEvent, useRef, useState } from 'react'
import { Button, classes, FileInput, tooltip } from '../../kit'
import { Note, Row } from './controls'
import { PROPS_COPY } from './texts'

/**
 * Joined with commas below, as the `accept` attribute of the file chooser expects.
 */
export const PICTURE_TYPES = [...IMAGE_TYPES, 'image/svg+xml']

interface Props {
  /** Absent while they load. */
  pictures: DesignAsset[] | undefined
  /**
   * Swaps the hint and disables the choose button. The thumbnails depend on `busy` alone.
   */
  uploading: boolean
  busy: boolean
  /**
   * Gets undefined when a drop carries no file, such as dragged text, so the receiver has to
   * accept that.
   */
  onFile(file: File | undefined): void
  onPick(src: string): void
}

export const PictureProps = ({ pictures, uploading, busy, onFile, onPick }: Props) => {
  const chooser = useRef<HTMLInputElement>(null)
  const [over, setOver] = useState(false)
  // Handled here, since the window would attach the file to the chat message.
  const drag = (isOver: boolean) => (event: DragEvent) => {
    // Without this on dragover the browser would refuse the drop, and on drop it could open the
    // file itself.
    event.preventDefault()
    event.stopPropagation()
    setOver(isOver)
    // The handler serves three events, but files can be read only on drop. Further files of one
    // drop are ignored.
    if (event.type === 'drop') onFile(event.dataTransfer.files[0])
  }

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its button does the same from the keyboard */}
      <div
        onDragOver={drag(true)}
        onDragLeave={drag(false)}
        onDrop={drag(false)}
        className={classes(
          'flex flex-col items-center gap-2 rounded-xl border border-dashed p-4 transition-colors',
          over && 'border-accent-text bg-accent-soft',
        )}
      >
        <Note>{uploading ? PROPS_COPY.saving : PROPS_COPY.drop}</Note>
        <Button size="sm" disabled={uploading || busy} onClick={() => chooser.current?.click()}>
          {PROPS_COPY.choose}
        </Button>
        <FileInput ref={chooser} accept={PICTURE_TYPES.join()} onFiles={([file]) => onFile(file)} />
      </div>
      <Row label={PROPS_COPY.pictures}>
        {!pictures?.length && <Note>{pictures ? PROPS_COPY.noPictures : PROPS_COPY.loadingPictures}</Note>}
        <div className="grid grid-cols-3 gap-1.5">
          {pictures?.map(({ name, src, preview }) => (
            <button
              key={src}
              type="button"
              {...tooltip(src)}
              aria-label={name}
              disabled={busy}
              onClick={() => onPick(src)}
              className="group min-w-0 rounded-lg text-xs text-muted-foreground disabled:opacity-50"
            >
              <span className="flex aspect-square items-center justify-center overflow-hidden rounded-lg border bg-muted group-hover:border-accent-text">
                {preview ? (
                  <img src={preview} alt="" className="size-full object-contain" />
                ) : (
                  name.split('.').at(-1)
                )}
              </span>
              <span className="mt-1 block truncate">{name}</span>
            </button>
          ))}
        </div>
      </Row>
    </>
  )
}
