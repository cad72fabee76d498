import { type ReactNode, useState } from 'react'
import { FoldMark } from './fold-mark'
import { Unfold } from './unfold'

type Props = { label: string; openLabel?: string; startsOpen?: boolean; children: ReactNode }

/** A quiet text button that shows and hides its children. */
export const Disclosure = ({ label, openLabel = label, startsOpen = false, children }: Props) => {
  const [open, setOpen] = useState(startsOpen)
  return (
    <div>
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="-ml-1 flex min-h-6 items-center gap-1 rounded-lg pr-2 text-left text-xs font-medium text-muted-foreground hover:text-foreground"
      >
        <FoldMark open={open} />
        {open ? openLabel : label}
      </button>
      <Unfold open={open}>{children}</Unfold>
    </div>
  )
}
