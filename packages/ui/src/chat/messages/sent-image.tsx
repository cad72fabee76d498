import type { ImageRef } from '@pelmoria/contract'
import { useContext, useEffect, useState } from 'react'
import { ZoomableImage } from '../../attachments'
import { UI } from '../../texts'
import { AttachmentContext } from './attachment-context'
import { SentPictures } from './sent-pictures'

const pictures = new SentPictures()

/** A picture that was sent with a message; `n` is its number within the message. */
export const SentImage = ({ image: { id }, n }: { image: ImageRef; n: number }) => {
  const client = useContext(AttachmentContext)
  const [address, setAddress] = useState<string | null>(null)

  useEffect(() => {
    let live = true
    if (client) {
      pictures.read(client, id).then(
        (read) => live && setAddress(read),
        () => {}, // on failure the empty frame stays
      )
    }
    return () => {
      live = false
    }
  }, [client, id])

  return address ? (
    <ZoomableImage
      src={address}
      alt={UI.sentImage(n)}
      className="max-h-60 max-w-60 rounded-xl border border-border object-contain"
    />
  ) : (
    <div
      role="img"
      aria-label={UI.sentImage(n)}
      className="h-24 w-32 rounded-xl border border-border bg-muted"
    />
  )
}
