import { mentionsAi, ROOM_FILE_MAX, ROOM_IMAGE_MAX } from '@pelmoria/contract'
import {
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
  type RefObject,
  useCallback,
  useEffect,
} from 'react'
import { pastedFiles } from '../../attachments'
import { FilePicker, refuseStrayFiles } from '../../chat'
import {
  ArrowUpIcon,
  BusyDot,
  Button,
  caretToEnd,
  classes,
  focusField,
  IconButton,
  ImageIcon,
  Notice,
  PaperclipIcon,
  useComposition,
  usePageStore,
} from '../../kit'
import { ROOM } from '../texts'
import { PickedStrips } from './picked-strips'
import { canSend, isPicture, type RoomDraft, type RoomSend } from './room-draft'

type Props = {
  /** The text box, for the host to give it the focus. */
  ref: RefObject<HTMLTextAreaElement | null>
  draft: RoomDraft
  onSend: RoomSend
  compact?: boolean
  /** Focuses the text box when it appears. In the floating chat, an element outside the chat keeps the focus. */
  focused?: boolean
  onTyping?: (on: boolean) => void
  /** The names of those who are typing. */
  typing: string[]
  /** Pictures may be attached. */
  canAttach: boolean
  /** Files other than pictures may be attached. */
  canFiles: boolean
}

const withAi = (text: string) => (mentionsAi(text) ? text : `@AI ${text}`)

/** The message box of a room. */
export const RoomComposer = ({
  ref: box,
  draft,
  onSend,
  compact,
  focused,
  onTyping,
  typing,
  canAttach,
  canFiles,
}: Props) => {
  const state = usePageStore(draft)
  const { text, error, pictures, reading, files } = state
  const size = compact ? 'md' : 'lg'
  const { afterComposition, compositionProps } = useComposition()
  useEffect(refuseStrayFiles, [])
  useEffect(() => caretToEnd(box.current), [box])
  useEffect(() => {
    // The floating chat opens a project's room by itself. Do not take the focus from a person who is typing elsewhere.
    const chat = box.current?.closest('[data-team-chat]')
    const active = document.activeElement
    if (focused && (!chat || active === document.body || chat.contains(active))) focusField(box.current)
  }, [box, focused])

  const write = (next: string) => {
    draft.setText(next)
    onTyping?.(next.trim() !== '')
  }
  const askAi = () => {
    write(withAi(text))
    box.current?.focus() // The question goes after "@AI".
  }
  const send = () => {
    box.current?.focus() // A tap on the button has closed a phone's keyboard. The focus opens it again.
    draft.send(onSend, afterComposition)
  }
  const remove = useCallback(
    (key: number) => {
      draft.remove(key)
      focusField(box.current) // The removed button had the focus.
    },
    [box, draft],
  )
  const keyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    // Enter may still be held down from answering an approval card. It must not send a half-written message.
    if (!event.repeat) send()
  }
  const paste = (event: ClipboardEvent) => {
    const pasted = pastedFiles(event.clipboardData).filter(isPicture)
    if (!canAttach || pasted.length === 0) return
    event.preventDefault()
    draft.addPictures(pasted)
  }
  const accept = (event: DragEvent) => {
    const takes = (canAttach || canFiles) && event.dataTransfer.types.includes('Files')
    if (takes) event.preventDefault()
    return takes
  }
  const drop = (event: DragEvent) => {
    if (!accept(event)) return
    const items = [...event.dataTransfer.items].filter(({ kind }) => kind === 'file')
    const plain = items.filter((item) => !item.webkitGetAsEntry()?.isDirectory)
    const dropped = plain.flatMap((item) => item.getAsFile() ?? [])
    draft.drop(dropped, plain.length < items.length, { canAttach, canFiles })
  }

  return (
    // Without the side column, the floating chat's button lies at the right end, so leave room for it.
    <div
      className={classes(
        'mx-auto w-full max-w-190',
        compact ? 'px-3 pb-3' : 'px-6 pb-4 in-data-phone:px-3 not-in-data-phone:@max-2xl:pr-15',
      )}
    >
      <p aria-live="polite" className="flex h-6 items-center gap-2 px-3 text-xs text-muted-foreground">
        {typing.length > 0 && <BusyDot />}
        {typing.length > 1 ? ROOM.typingMany(typing.length) : typing.map(ROOM.typingOne)}
      </p>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the two pickers */}
      <div
        onDragOver={accept}
        onDrop={drop}
        data-guide="room-composer"
        className="flex flex-col gap-2 rounded-2xl border p-1.5 transition-colors focus-within:border-muted-foreground/60"
      >
        <PickedStrips pictures={pictures} reading={reading} files={files} onRemove={remove} />
        <div className="flex items-end">
          <Button
            variant="ghost"
            size={size}
            aria-label={ROOM.askAi}
            title={ROOM.askAi}
            data-guide="room-call-ai"
            onClick={askAi}
            className="px-1.5"
          >
            {/* A decoration, like the icons beside it. The button's accessible name is its label. */}
            <span className="before:content-['@AI']" />
          </Button>
          {canAttach && (
            <FilePicker
              size={size}
              label={ROOM.attachImage}
              accept="image/*"
              multiple
              disabled={pictures.length + reading >= ROOM_IMAGE_MAX}
              onFiles={draft.addPictures}
            >
              <ImageIcon size={16} />
            </FilePicker>
          )}
          {canFiles && (
            <FilePicker
              size={size}
              label={ROOM.attachFile}
              title={`${ROOM.attachFile} · ${ROOM.filesKept}`}
              multiple
              disabled={files.length >= ROOM_FILE_MAX}
              onFiles={draft.addDocs}
            >
              <PaperclipIcon size={16} />
            </FilePicker>
          )}
          <textarea
            {...compositionProps}
            ref={box}
            id={compact ? undefined : 'composer'}
            aria-label={ROOM.composerLabel}
            placeholder={ROOM.placeholder}
            rows={1}
            value={text}
            onChange={(event) => write(event.target.value)}
            onKeyDown={keyDown}
            onPaste={paste}
            className={classes(
              'field-sizing-content max-h-40 min-w-0 flex-1 resize-none px-2 py-1.5 outline-none',
              compact ? 'leading-5' : 'leading-6',
            )}
          />
          <IconButton
            variant={canSend(state) ? 'primary' : 'secondary'}
            size={size}
            label={ROOM.send}
            onClick={send}
          >
            <ArrowUpIcon size={16} />
          </IconButton>
        </div>
      </div>
      {error && (
        <Notice tone="failed" className="px-3 pt-1.5 text-xs">
          {error}
        </Notice>
      )}
    </div>
  )
}
