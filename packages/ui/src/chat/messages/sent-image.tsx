import type { ImageRef } from '@pelmoria/contract'
import { useCallback, useContext } from 'react'
import { ZoomableImage } from '../../attachments'
import { useLatest } from '../../client/use-latest'
import { UI } from '../../texts'
import { AttachmentContext } from './attachment-context'
import { SentPictures } from './sent-pictures'

const pictures = new SentPictures()

/** A picture that was sent with a message; `n` is its number within the message. */
export const SentImage = ({ image: { id }, n }: { image: ImageRef; n: number }) => {
  const client = useContext(AttachmentContext)
  const read = useCallback(async () => client && pictures.read(client, id), [client, id])
  const address = useLatest(read)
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
