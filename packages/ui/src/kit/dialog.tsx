import { type ReactEventHandler, type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { classes } from './classes'

type DialogProps = {
  /** The dialog's name for assistive technology. */
  label: string
  /** Hears Escape and a press outside; the owner then stops drawing the dialog. Without it neither closes. */
  onClose?: () => void
  /** Comes before `onClose`, and can prevent it. */
  onCancel?: ReactEventHandler<HTMLDialogElement>
  className?: string
  children: ReactNode
}

/** A modal dialog, open as long as it is drawn. The focus goes into it and back to where it was. */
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
