import { type MouseEvent, useState } from 'react'
import { UI } from '../texts'
import { Lightbox } from './lightbox'

interface Props {
  src: string
  /**
   * The image's address as its document writes it. A copy pasted into another document gets this address instead of
   * `src`.
   */
  address?: string
  alt?: string
  className?: string
}

/** An image that opens as large as the window when clicked. */
export const ZoomableImage = ({ src, address, alt, className }: Props) => {
  const [open, setOpen] = useState(false)
  const name = alt || UI.chatImageZoomFallback
  const label = UI.chatImageZoom(name)

  const show = (event: MouseEvent) => {
    event.preventDefault() // the image may be inside a link, which must not open
    setOpen(true)
  }

  return (
    <>
      <button type="button" aria-label={label} onClick={show} className="max-w-full cursor-zoom-in">
        <img src={src} data-address={address} alt={name} className={className} />
      </button>
      {open && (
        <Lightbox label={label} onClose={() => setOpen(false)}>
          <img src={src} alt={name} className="size-full min-h-0 object-contain" />
        </Lightbox>
      )}
    </>
  )
}
