import type { MethodParams } from '@pelmoria/contract'
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useSyncExternalStore,
} from 'react'
import { ArrowUpIcon, Button, isComposing } from '../../kit'
import { UI } from '../../texts'
import { AttachButtons } from './attach-buttons'
import { AttachedList } from './attached-list'
import { type Attachments, asSent } from './attachments'
import { drafts, useDraft } from './drafts'
import { insertAt } from './insert-at'
import { type DropPlaces, useDrops } from './use-drops'

/** With `now` it is for the agent to read at its next step instead of after its work. */
export type OutgoingMessage = MethodParams<'zun.send'>

type Props = DropPlaces & {
  /** The text box, for the host to give it the focus. */
  ref: RefObject<HTMLTextAreaElement | null>
  /** Answers whether the message was sent. If not, its words and files come back. */
  onSend: (message: OutgoingMessage) => Promise<boolean>
  onStop: () => void
  /** Stops the work and gives the texts that the agent had not read yet. */
  onTakeBack: () => Promise<string[]>
  /** Under this name the unsent words outlive the composer. */
  draftKey: string
  /** The files that go with the message. */
  attachments: Attachments
  placeholder?: string
  busy: boolean
  /** The conversation's AI cannot read new messages while it works. */
  noSteer: boolean
  /** Stands above the box. */
  above?: ReactNode
  /** Further buttons beside the text. */
  tools?: ReactNode
}

/** The message box of a conversation. */
export const Composer = ({
  ref: box,
  onSend,
  onStop,
  onTakeBack,
  draftKey,
  attachments,
  placeholder = UI.composerPlaceholder,
  busy,
  noSteer,
  above,
  tools,
  ...places
}: Props) => {
  const text = useDraft(draftKey)
  const { images, files, uploads, error } = useSyncExternalStore(attachments.subscribe, attachments.snapshot)

  const send = async () => {
    const empty = !text.trim() && images.length + files.length + uploads.length === 0
    if (empty || !attachments.ready) return
    const attached = attachments.take()
    drafts.set(draftKey, '')
    box.current?.focus()
    const sent = await onSend({
      text: [text.trim(), attached.note].filter(Boolean).join('\n\n'),
      ...asSent(attached),
      ...(busy && !noSteer && { now: true }),
    })
    if (sent) return
    drafts.giveBack(draftKey, [text])
    attachments.giveBack(attached)
  }

  const paste = (event: ClipboardEvent) => {
    const pasted = [...event.clipboardData.files]
    if (pasted.length === 0) return
    event.preventDefault()
    attachments.add(pasted)
  }

  const insert = (words: string, block?: boolean) => {
    const area = box.current
    if (!area) return
    const next = insertAt(area.value, area.selectionStart, area.selectionEnd, words, block)
    drafts.set(draftKey, next.text)
    requestAnimationFrame(() => {
      area.focus()
      area.setSelectionRange(next.caret, next.caret)
    })
  }
  const { dragging, dropProps } = useDrops({ ...places, onFiles: attachments.add, onWords: insert })

  const takeBack = async () => {
    const taken = await onTakeBack()
    if (taken.length === 0) return
    drafts.giveBack(draftKey, taken)
    box.current?.focus()
  }

  const stop = () => {
    onStop()
    box.current?.focus() // The button goes, and the focus would go with it.
  }

  const keyDown = (event: KeyboardEvent) => {
    if (isComposing(event)) return
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault()
      send()
    } else if (event.key === 'Escape' && busy) {
      event.preventDefault()
      takeBack()
    }
  }

  return (
    <div className="relative mx-auto w-full max-w-190 px-8 pb-2 before:pointer-events-none before:absolute before:inset-x-8 before:bottom-full before:h-4 before:bg-linear-to-t before:from-background">
      {above}
      <div
        {...dropProps}
        data-drop={dragging ?? undefined}
        className="relative flex flex-col gap-2 rounded-2xl border border-border p-2 transition-colors focus-within:border-muted-foreground/60 data-drop:border-accent-text"
      >
        <AttachedList images={images} files={files} uploads={uploads} attachments={attachments} />
        <div className="flex items-end gap-1">
          <AttachButtons onFiles={attachments.add} />
          {tools}
          <textarea
            ref={box}
            id="composer"
            aria-label={UI.composerLabel}
            value={text}
            rows={2}
            placeholder={placeholder}
            onChange={(event) => drafts.set(draftKey, event.target.value)}
            onKeyDown={keyDown}
            onPaste={paste}
            className="field-sizing-content max-h-60 min-h-14 flex-1 resize-none px-2 py-1.5 leading-relaxed outline-none"
          />
          {busy && (
            <Button size="lg" className="w-9 px-0" aria-label={UI.stop} title={UI.stop} onClick={stop}>
              <span className="size-2.5 bg-current" />
            </Button>
          )}
          <Button
            variant="primary"
            size="lg"
            className="w-9 px-0"
            aria-label={UI.send}
            title={UI.send}
            onClick={send}
          >
            <ArrowUpIcon size={18} />
          </Button>
        </div>
        {dragging && (
          <p className="pointer-events-none absolute inset-0 grid place-items-center rounded-2xl bg-background/90 text-sm font-medium">
            {dragging === 'words' ? UI.dropAsWords : UI.dropHere}
          </p>
        )}
      </div>
      <p className="min-h-5.5 px-3 pt-1.5 text-xs text-muted-foreground">
        {busy && (noSteer ? UI.laterHint : UI.steerHint)}
      </p>
      {error && (
        <p role="alert" className="px-3 pb-1 text-xs text-danger">
          {error}
        </p>
      )}
    </div>
  )
}
