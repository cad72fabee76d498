import { DEFAULT_DECK_SIZE, type DesignFrame, type FrameTransition, type MorphRect } from '@pelmoria/contract'
import { useState } from 'react'
import { DesignFrameView, type DesignFrameViewProps } from '../../design/frame'
import { useMotionOk } from '../../kit'
import { slideHeight } from '../store'
import { useFit } from './screen-hooks'
import { ALL, morphBetween, transitionBetween } from './show-rules'
import { AHEAD, BEHIND, useLoadedAround } from './use-loaded-around'

/** CSS transitions between slides. The exported player has the same timings. */
const MOVES: Record<FrameTransition, string> = {
  fade: 'opacity 300ms',
  slide: 'transform 500ms ease-out, visibility 500ms',
  none: 'none',
}
const MORPH_MS = 600

type Props = {
  slides: readonly DesignFrame[]
  index: number
  step: number
  loaded?: (name: string) => boolean
  onInfo: (name: string, steps: number, notes: string) => void
  onClick?: () => void
}

interface Move {
  to: number
  seq: number
  kind: FrameTransition
  morph?: DesignFrameViewProps['morph']
}

/** The current slide, fitted. The one before it and the two after it are loaded too, so that a move starts at once. */
export const Stage = ({ slides, index, step, loaded, onInfo, onClick }: Props) => {
  const shown = slides[index]
  const { ref, scale } = useFit(shown?.width ?? DEFAULT_DECK_SIZE[0], slideHeight(shown ?? { height: null }))
  const motionOk = useMotionOk()
  const [morphItems] = useState(() => new Map<string, MorphRect[]>())
  const [move, setMove] = useState<Move>({ to: index, seq: 0, kind: 'none' })
  if (move.to !== index) {
    const seq = move.seq + 1
    const from = motionOk ? morphBetween(slides, move.to, index, morphItems) : []
    setMove(
      from.length > 0
        ? { to: index, seq, kind: 'fade', morph: { from, ms: MORPH_MS, seq } }
        : { to: index, seq, kind: transitionBetween(slides, move.to, index) },
    )
  }

  const around = useLoadedAround(index)
  const first = Math.max(0, around - BEHIND)
  return (
    // biome-ignore lint/a11y: the show's keys and buttons do what a click does
    <div ref={ref} onClick={onClick} className="relative size-full overflow-hidden bg-black select-none">
      {slides.slice(first, around + AHEAD + 1).map((slide, offset) => {
        const at = first + offset
        const current = at === index
        const aside = !current && transitionBetween(slides, at, index) === 'slide'
        const shift = aside ? Math.sign(at - index) * 100 : 0
        const size = { width: slide.width, height: slideHeight(slide) }
        return (
          <div
            key={slide.name}
            data-slide={at + 1}
            aria-hidden={!current}
            className="absolute top-1/2 left-1/2"
            style={{
              ...size,
              translate: '-50% -50%',
              // Separate from `transform`, so that resizing the window is not animated.
              scale: String(scale),
              transform: `translateX(${scale > 0 ? shift / scale : 0}vw)`,
              opacity: current || aside ? 1 : 0,
              visibility: current ? 'visible' : 'hidden',
              transition: MOVES[motionOk ? move.kind : 'none'],
            }}
          >
            {loaded?.(slide.name) === false ? (
              <div
                className="grid size-full place-items-center bg-black text-white/45"
                style={{ fontSize: size.height / 6 }}
              >
                {at + 1}
              </div>
            ) : (
              <DesignFrameView
                frame={slide.height === null ? { ...slide, ...size } : slide}
                {...size}
                live={false}
                step={current ? step : at < index ? ALL : 0}
                embeds={current}
                morph={current ? move.morph : undefined}
                onMessage={(message) => {
                  if (message.type === 'deck') onInfo(slide.name, message.steps, message.notes)
                  if (message.type === 'morph') morphItems.set(slide.name, message.items)
                }}
              />
            )}
          </div>
        )
      })}
    </div>
  )
}
