import type { DesignFrame } from '@pelmoria/contract'
import { useMemo } from 'react'
import { Button, classes, ScrollArea } from '../../kit'
import { NOTES_COPY } from '../notes'
import { notesOf } from '../source'
import { VIEWER_COPY as COPY } from './texts'

type Props = { page: DesignFrame | undefined; n: number; shown: boolean; onToggle: () => void }

/** A slide's speaker notes where they cannot be changed. */
export const NotesBox = ({ page, n, shown, onToggle }: Props) => {
  const notes = useMemo(() => page && notesOf(page.html), [page])
  return (
    <div className={classes('flex shrink-0 flex-col border-t px-3 py-1', shown && 'h-37.5')}>
      <div className="flex items-center justify-between">
        <h4 className="text-xs font-semibold">{NOTES_COPY.label(n)}</h4>
        <Button variant="ghost" size="sm" aria-expanded={shown} onClick={onToggle}>
          {shown ? COPY.notesHide : COPY.notesShow}
        </Button>
      </div>
      {shown && (
        <ScrollArea
          label={NOTES_COPY.label(n)}
          className={classes(
            'min-h-0 flex-1 pb-2 text-sm whitespace-pre-wrap',
            !notes && 'text-muted-foreground',
          )}
        >
          {page ? notes || COPY.noNotes : COPY.loadingSlide}
        </ScrollArea>
      )}
    </div>
  )
}
