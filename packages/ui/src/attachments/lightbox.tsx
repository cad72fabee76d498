import type { MouseEvent, ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { Dialog, IconButton, XIcon } from '../kit'
import { UI } from '../texts'

interface Props {
  label: string
  onClose: () => void
  /** A click closes the lightbox, except on a media player or in an element with `data-keep`. */
  children: ReactNode
}

/** Shows its children as large as the window. */
export const Lightbox = ({ label, onClose, children }: Props) => {
  const handleClick = (event: MouseEvent) => {
    if ((event.target as Element).closest('video, audio, [data-keep]')) return
    // React events bubble to the parent component, which may be a link.
    event.preventDefault()
    event.stopPropagation()
    onClose()
  }
  return createPortal(
    <Dialog
      label={label}
      onClose={onClose}
      className="size-full max-h-none max-w-none rounded-none border-0 bg-transparent p-0 shadow-none"
    >
      {/* biome-ignore lint/a11y: the keyboard has the button and Escape */}
      <div
        onClick={handleClick}
        className="relative flex size-full flex-col items-center justify-center gap-4 bg-black/70 p-4 pt-14 text-white"
      >
        <IconButton variant="secondary" label={UI.chatImageClose} className="absolute top-3 right-3">
          <XIcon size={16} />
        </IconButton>
        {children}
      </div>
    </Dialog>,
    document.body,
  )
}
