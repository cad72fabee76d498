import { type ComponentProps, type ToggleEvent, useId, useRef, useState } from 'react'
import { classes } from './classes'

/**
 * Connects a button with the panel that it opens: spread `button` on the button, pass the whole object to the panel.
 */
export const usePopup = (kind: 'menu' | 'dialog') => {
  const id = useId()
  const panel = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState(false)
  return {
    kind,
    id,
    panel,
    open,
    setOpen,
    close: () => panel.current?.hidePopover(),
    button: { popoverTarget: id, 'aria-haspopup': kind, 'aria-expanded': open },
  }
}
export type Popup = ReturnType<typeof usePopup>

type PopoverProps = ComponentProps<'div'> & {
  popup: Popup
  /** The panel's name for assistive technology. */
  label: string
}

/**
 * A panel beside its button. Escape, a press outside or the button closes it. Its content is mounted only while open.
 */
export const Popover = ({ popup, label, className, children, ...rest }: PopoverProps) => {
  const beforeToggle = (event: ToggleEvent) => {
    if (event.newState === 'open') popup.setOpen(true)
  }
  // Unmount the content only after the panel has closed, so that the focus inside can return to the button.
  const toggled = (event: ToggleEvent<HTMLDivElement>) => {
    if (event.newState === 'closed') popup.setOpen(false)
    else event.currentTarget.querySelector<HTMLElement>(FOCUSABLE)?.focus()
  }
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both kinds of popup take a name
    <div
      {...rest}
      ref={popup.panel}
      id={popup.id}
      popover="auto"
      role={popup.kind}
      aria-label={label}
      className={classes('popover', className)}
      onBeforeToggle={beforeToggle}
      onToggle={toggled}
    >
      {popup.open && children}
    </div>
  )
}

const FOCUSABLE = ':is(button, input, select, textarea, a[href], [tabindex]):not([disabled], [tabindex="-1"])'
