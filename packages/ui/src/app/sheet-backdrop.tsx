import { useEffect } from 'react'

/** Lies between the sidebar as a sheet and the screen. A click on it closes the sheet, and so does Escape. */
export const SheetBackdrop = ({ onClose }: { onClose: () => void }) => {
  useEffect(() => {
    const keyDown = (event: KeyboardEvent) => {
      const takenByPopup = document.querySelector('dialog:modal, [popover="auto"]:popover-open')
      if (event.key === 'Escape' && !takenByPopup) onClose()
    }
    addEventListener('keydown', keyDown)
    return () => removeEventListener('keydown', keyDown)
  }, [onClose])
  return <div data-nav-backdrop aria-hidden="true" onClick={onClose} />
}
