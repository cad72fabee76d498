import { DEFAULT_DECK_SIZE, type DesignFrame } from '@pelmoria/contract'
import { memo } from 'react'
import { DesignFrameView } from '../../design/frame'
import { NearView } from './near-view'
import type { RemoteDeck } from './remote-deck'

export const slideHeight = ({ height }: Pick<DesignFrame, 'height'>): number => height ?? DEFAULT_DECK_SIZE[1]

type StillProps = {
  frame: Pick<DesignFrame, 'name' | 'html' | 'updatedAt' | 'width' | 'height'>
  scale: number
}

/** A slide that takes no input, scaled from the top left corner of its parent, which should clip it. */
export const StillSlide = ({ frame, scale }: StillProps) => (
  <span inert className="block size-0">
    <DesignFrameView
      frame={{ ...frame, height: slideHeight(frame) }}
      width={frame.width}
      height={slideHeight(frame)}
      live={false}
      style={{ transform: `scale(${scale})`, transformOrigin: '0 0', maxWidth: 'none' }}
    />
  </span>
)

type PageProps = StillProps & { loaded: boolean; n: number }

/** The slide, or its number until its page has arrived. */
const SlidePage = ({ loaded, n, ...still }: PageProps) =>
  loaded ? (
    <StillSlide {...still} />
  ) : (
    <span className="grid size-full place-items-center bg-muted text-xs text-muted-foreground">{n}</span>
  )

type ThumbnailProps = Omit<PageProps, 'scale'> & { width: number; hold: RemoteDeck['hold'] }

/** A small slide in a list marked `data-near-root`. It is read and drawn only while it is near the visible area. */
export const SlideThumbnail = memo(({ width, hold, ...page }: ThumbnailProps) => {
  const { frame } = page
  const scale = width / frame.width
  return (
    <span className="block overflow-hidden" style={{ width, height: Math.round(slideHeight(frame) * scale) }}>
      <NearView key={frame.name} onNear={() => hold([frame.name])}>
        <SlidePage {...page} scale={scale} />
      </NearView>
    </span>
  )
})
