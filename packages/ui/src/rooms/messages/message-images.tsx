import type { RoomImage } from '@pelmoria/contract'
import { createContext, useContext, useEffect, useState } from 'react'
import { ZoomableImage } from '../../attachments'
import { classes } from '../../kit'
import { roomImageUrl } from '../composer/encode-room-image'
import { ROOM } from '../texts'

export const RoomImageContext = createContext<
  ((messageId: string, index: number) => Promise<RoomImage | null>) | null
>(null)

const CACHE_MAX = 48
/** The pictures loaded last, as data URLs, oldest first. */
const loaded = new Map<string, string>()

/** Adds a picture to the cache, and removes the oldest ones. */
const remember = (key: string, url: string) => {
  loaded.delete(key)
  loaded.set(key, url)
  for (const old of loaded.keys()) if (loaded.size > CACHE_MAX) loaded.delete(old)
}

type Props = { messageId: string; count?: number; mine?: boolean }

export const MessageImages = ({ messageId, count = 0, mine = false }: Props) =>
  count > 0 && (
    <div className={classes('flex flex-wrap gap-2', mine && 'justify-end')}>
      {[...Array(count).keys()].map((index) => (
        <Picture key={index} messageId={messageId} index={index} of={count} />
      ))}
    </div>
  )

const Picture = ({ messageId, index, of }: { messageId: string; index: number; of: number }) => {
  const key = `${messageId}-${index}`
  const load = useContext(RoomImageContext)
  const [url, setUrl] = useState(() => loaded.get(key))
  const [missing, setMissing] = useState(false)

  useEffect(() => {
    if (url || !load) return
    let stopped = false
    load(messageId, index)
      .catch(() => null)
      .then((image) => {
        if (stopped) return
        if (!image) return setMissing(true)
        const address = roomImageUrl(image)
        remember(key, address)
        setUrl(address)
      })
    return () => {
      stopped = true
    }
  }, [url, load, key, messageId, index])

  const label = ROOM.image(index + 1, of)
  if (url) {
    return (
      <ZoomableImage src={url} alt={label} className="max-h-60 max-w-60 rounded-xl border object-contain" />
    )
  }
  return (
    <div
      role="img"
      aria-label={missing ? `${label} · ${ROOM.imageMissing}` : label}
      className="grid h-24 w-32 place-items-center rounded-xl bg-muted p-2 text-center text-xs text-muted-foreground"
    >
      {missing && ROOM.imageMissing}
    </div>
  )
}
