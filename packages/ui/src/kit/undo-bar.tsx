import type { ReactNode } from 'react'
import { Button } from './button'
import { KIT_TEXTS } from './texts'

/** How long a removal can be undone. */
export const UNDO_MS = 8000

type Props = { disabled?: boolean; onUndo: () => void; children: ReactNode }

/** Floats at the foot of the positioned box around it. */
export const UndoBar = ({ disabled, onUndo, children }: Props) => (
  <div
    role="status"
    className="absolute inset-x-3 bottom-3 z-10 mx-auto flex w-fit max-w-[calc(100%-24px)] items-center gap-3 rounded-full border border-border bg-background py-1 pr-1 pl-4 text-sm shadow-float"
  >
    <span className="truncate">{children}</span>
    <Button size="sm" disabled={disabled} onClick={onUndo}>
      {KIT_TEXTS.undo}
    </Button>
  </div>
)
