import { type ReactNode, useId } from 'react'
import { Button } from './button'
import { KIT_TEXTS } from './texts'

type Props = {
  /** Accessible name of the question. */
  label: string
  confirmLabel: string
  variant?: 'primary' | 'danger'
  busy?: boolean
  onAgree: () => void
  onCancel: () => void
  children: ReactNode
}

/** A question within the page that does not block the rest of it. It takes the focus; Escape cancels it. */
export const InlineConfirm = ({
  label,
  confirmLabel,
  variant = 'primary',
  busy,
  onAgree,
  onCancel,
  children,
}: Props) => {
  const textId = useId()
  return (
    <div
      role="alertdialog"
      aria-label={label}
      aria-describedby={textId}
      onKeyDown={(event) => event.key === 'Escape' && !busy && onCancel()}
      className="flex flex-col gap-3 rounded-xl bg-muted p-4 text-sm"
    >
      <div id={textId}>{children}</div>
      <div className="flex justify-end gap-2">
        <Button autoFocus variant="outline" disabled={busy} onClick={onCancel}>
          {KIT_TEXTS.cancel}
        </Button>
        <Button variant={variant} disabled={busy} onClick={onAgree}>
          {confirmLabel}
        </Button>
      </div>
    </div>
  )
}
