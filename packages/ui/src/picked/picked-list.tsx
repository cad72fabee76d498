/*
 * Shows what pickStore holds for one conversation as a strip of removable chips: first the slide
 * editor's place, then the picked elements. It keeps no state of its own. A remove button changes
 * the store, whose listeners make the list render again, and then onRemoved lets the parent deal
 * with the lost focus.
 */
import type { ReactNode } from 'react'
import { PointerIcon, PresentationIcon, rovingStrip, tooltip, XIcon } from '../kit'
import { attachmentLabel, attachmentWhat, attachmentWhere, editorContextLabel } from './chip-texts'
import { editorContextOf, pickedOf, pickStore, useAttachments } from './pick-store'
import { PICKED_COPY } from './texts'

interface Props {
  sessionKey: string
  /** Called after a chip was removed. The chip's button had the focus, which is now lost. */
  onRemoved(): void
}

/** Chips for what is sent with the conversation's next message besides its text and files. */
export const PickedList = ({ sessionKey, onRemoved }: Props) => {
  // The selector has to return the same object while nothing has changed, because
  // useSyncExternalStore compares by identity. pickedOf does so by returning the stored array or
  // the shared NONE; filtering or mapping in here would render without end.
  const elements = useAttachments((state) => pickedOf(state, sessionKey))
  const ctx = useAttachments((state) => editorContextOf(state, sessionKey))
  // Null once the person has dismissed the editor's place, which hides its chip.
  const place = ctx && editorContextLabel(ctx)
  if (!place && elements.length === 0) return null
  return (
    <ul
      ref={rovingStrip}
      aria-label={PICKED_COPY.list}
      className="flex max-h-28 flex-wrap gap-1 overflow-y-auto px-1.5 pb-2"
    >
      {place && (
        <Chip
          label={place}
          hint={PICKED_COPY.editorHint(place)}
          onRemove={() => {
            // Hides the place by its key, so it stays away until the editor reports another deck,
            // slide or selection.
            pickStore.dropContext(sessionKey)
            onRemoved()
          }}
        >
          <PresentationIcon size={13} className="shrink-0 text-accent-text" />
          <span className="truncate">{place}</span>
        </Chip>
      )}
      {elements.map((element) => (
        <Chip
          key={element.id}
          label={attachmentLabel(element)}
          onRemove={() => {
            // Goes by id, so of two picks of the same element just the chosen one disappears.
            pickStore.remove(sessionKey, element.id)
            onRemoved()
          }}
        >
          <PointerIcon size={13} className="shrink-0 text-accent-text" />
          <span className="truncate">{attachmentWhat(element)}</span>
          <span className="max-w-36 shrink-0 truncate text-muted-foreground">
            · {attachmentWhere(element)}
          </span>
        </Chip>
      ))}
    </ul>
  )
}

/**
 * `label` names the remove button for screen readers, and `hint` is the tooltip, which repeats the
 * label unless given.
 */
type ChipProps = { label: string; hint?: string; onRemove(): void; children: ReactNode }

const Chip = ({ label, hint = label, onRemove, children }: ChipProps) => (
  <li className="flex h-7 max-w-[min(100%,22rem)] items-center gap-0.5 rounded-full bg-muted pr-1 pl-2.5 text-xs">
    <span {...tooltip(hint)} className="flex min-w-0 items-center gap-1">
      {children}
    </span>
    <button
      type="button"
      aria-label={PICKED_COPY.remove(label)}
      onClick={onRemove}
      className="grid size-5 shrink-0 place-items-center rounded-full text-muted-foreground hover:bg-selected hover:text-foreground"
    >
      <XIcon size={12} />
    </button>
  </li>
)
