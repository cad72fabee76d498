import { type MouseEvent, useState } from 'react'
import { createPortal } from 'react-dom'
import { Dialog, IconButton, XIcon } from '../kit'
import { UI } from '../texts'

type Props = { src: string; alt?: string; className?: string }

/** A picture that a click shows as large as the window. */
export const ZoomableImage = ({ src, alt, className }: Props) => {
  const [open, setOpen] = useState(false)
  const name = alt || UI.chatImageZoomFallback
  const label = UI.chatImageZoom(name)

  /** The picture may stand in a link, which must not hear of it. */
  const show = (shown: boolean) => (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
    setOpen(shown)
  }

  return (
    <>
      <button type="button" aria-label={label} onClick={show(true)} className="max-w-full cursor-zoom-in">
        <img src={src} alt={name} className={className} />
      </button>
      {open &&
        createPortal(
          <Dialog
            label={label}
            onClose={() => setOpen(false)}
            className="size-full max-h-none max-w-none rounded-none border-0 bg-transparent p-0 shadow-none"
          >
            {/* biome-ignore lint/a11y: the keyboard has the button and Escape */}
            <div
              onClick={show(false)}
              className="relative grid size-full place-items-center bg-black/70 p-10"
            >
              <img src={src} alt={name} className="size-full min-h-0 object-contain" />
              <IconButton variant="secondary" label={UI.chatImageClose} className="absolute top-3 right-3">
                <XIcon size={16} />
              </IconButton>
            </div>
          </Dialog>,
          document.body,
        )}
    </>
  )
}
