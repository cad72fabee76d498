import { useEffect } from 'react'

/** Dims the screen behind the sidebar while the sidebar is open as a sheet. A click or Escape closes the sheet. */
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
