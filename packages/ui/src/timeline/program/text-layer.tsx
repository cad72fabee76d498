import type { TextClip } from '@pelmoria/contract'
import { type Placement, percent } from './place-style'

interface Props {
  clip: TextClip
  z: number
  place: Placement
  alpha: number
}

/** The share of the block that lies before its anchor. */
const BEFORE = { left: 0, center: 0.5, right: 1 } as const
const LINE_HEIGHT = 1.25

/** The words of a text clip, nearly as the export paints them. */
export const TextLayer = ({ clip, z, place: { x = 0.5, y = 0.5, scale = 1, opacity = 1 }, alpha }: Props) => {
  const { text, size = 0.08, align = 'center', max_width: widest = 0.9, outline } = clip
  const share = size * scale
  return (
    <p
      style={{
        position: 'absolute',
        zIndex: z,
        left: percent(x),
        top: percent(y),
        translate: `${percent(-BEFORE[align])} -50%`,
        width: 'max-content',
        maxWidth: `${widest * scale * 100}cqw`,
        color: clip.color ?? '#ffffff',
        background: clip.box,
        fontFamily: clip.font === 'serif' ? 'serif' : undefined,
        fontSize: `${share * 100}cqh`,
        fontWeight: clip.bold ? 700 : 400,
        lineHeight: LINE_HEIGHT,
        textAlign: align,
        whiteSpace: 'pre-wrap',
        // The letters keep their shape: the stroke lies behind them.
        WebkitTextStroke: outline && `${Math.max(1, share * 4)}px ${outline}`,
        paintOrder: 'stroke fill',
        opacity: opacity * alpha,
      }}
    >
      {text}
    </p>
  )
}
