import type { KeyboardEvent, ReactNode, RefObject } from 'react'
import { ArrowUpIcon, Button, isComposing } from '../../kit'
import { UI } from '../../texts'
import { drafts, useDraft } from './drafts'

export interface OutgoingMessage {
  text: string
  /** For the agent to read at its next step instead of after its work. */
  now: boolean
}

type Props = {
  /** The text box, for the host to give it the focus. */
  ref: RefObject<HTMLTextAreaElement | null>
  /** Answers whether the message was sent. If not, its words come back. */
  onSend: (message: OutgoingMessage) => Promise<boolean>
  onStop: () => void
  /** Stops the work and gives the texts that the agent had not read yet. */
  onTakeBack: () => Promise<string[]>
  /** Under this name the unsent words outlive the composer. */
  draftKey: string
  placeholder?: string
  busy: boolean
  /** The conversation's AI cannot read new messages while it works. */
  noSteer: boolean
  /** Stands above the box. */
  above?: ReactNode
}

/** The message box of a conversation. */
export const Composer = ({
  ref: box,
  onSend,
  onStop,
  onTakeBack,
  draftKey,
  placeholder = UI.composerPlaceholder,
  busy,
  noSteer,
  above,
}: Props) => {
  const text = useDraft(draftKey)

  const send = async () => {
    if (!text.trim()) return
    drafts.set(draftKey, '')
    box.current?.focus()
    const sent = await onSend({ text: text.trim(), now: busy && !noSteer })
    if (!sent) drafts.giveBack(draftKey, [text])
  }

  const takeBack = async () => {
    const taken = await onTakeBack()
    if (taken.length === 0) return
    drafts.giveBack(draftKey, taken)
    box.current?.focus()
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
    <div className="relative mx-auto w-full max-w-190 px-8 pb-2 before:pointer-events-none before:absolute before:inset-x-0 before:bottom-full before:h-4 before:bg-linear-to-t before:from-background">
      {above}
      <div className="flex items-end gap-2 rounded-2xl border border-border p-2 transition-colors focus-within:border-muted-foreground/60">
        <textarea
          ref={box}
          id="composer"
          aria-label={UI.composerLabel}
          value={text}
          rows={2}
          placeholder={placeholder}
          onChange={(event) => drafts.set(draftKey, event.target.value)}
          onKeyDown={keyDown}
          className="field-sizing-content max-h-60 min-h-14 flex-1 resize-none px-2 py-1.5 leading-relaxed outline-none"
        />
        {busy && (
          <Button size="lg" className="w-9 px-0" aria-label={UI.stop} title={UI.stop} onClick={onStop}>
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
      <p className="min-h-4 px-3 pt-1.5 text-xs text-muted-foreground">
        {busy && (noSteer ? UI.laterHint : UI.steerHint)}
      </p>
    </div>
  )
}
