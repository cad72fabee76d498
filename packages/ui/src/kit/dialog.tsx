import { type ReactEventHandler, type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { classes } from './classes'

type DialogProps = {
  /** The dialog's name for assistive technology. */
  label: string
  /**
   * Called on Escape and on a press outside; the owner then unmounts the dialog. Without it neither closes the dialog.
   */
  onClose?: () => void
  /** Called before `onClose`. Preventing the event's default keeps the dialog open. */
  onCancel?: ReactEventHandler<HTMLDialogElement>
  className?: string
  children: ReactNode
}

/** A modal dialog, open while it is mounted. It takes the focus and gives it back when it closes. */
export const Dialog = ({ label, onClose, onCancel, className, children }: DialogProps) => {
  const ref = useRef<HTMLDialogElement>(null)
  const closed = useEffectEvent(() => onClose?.())

  useLayoutEffect(() => {
    const dialog = ref.current
    if (!dialog) return
    const onClosed = () => closed()
    dialog.showModal()
    dialog.addEventListener('close', onClosed)
    return () => {
      dialog.removeEventListener('close', onClosed)
      dialog.close()
    }
  }, [])

  return (
    <dialog
      ref={ref}
      className={classes('dialog', className)}
      aria-label={label}
      closedby={onClose ? 'any' : 'none'}
      onCancel={onCancel}
    >
      {children}
    </dialog>
  )
}
