import { useWindowEvent } from '../kit'

/** Dims the screen behind the sidebar while the sidebar is open as a sheet. A click or Escape closes the sheet. */
export const SheetBackdrop = ({ onClose }: { onClose: () => void }) => {
  useWindowEvent('keydown', (event) => {
    const takenByPopup = document.querySelector('dialog:modal, [popover="auto"]:popover-open')
    if (event.key === 'Escape' && !takenByPopup) onClose()
  })
  return <div data-nav-backdrop aria-hidden="true" onClick={onClose} />
}
