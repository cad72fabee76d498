import type { TextClip } from '@pelmoria/contract'
import { type Placement, percent } from './place-style'

interface Props {
  clip: TextClip
  z: number
  place: Placement
  alpha: number
}

/** The fraction of the block that is before its anchor point. */
const BEFORE = { left: 0, center: 0.5, right: 1 } as const
const LINE_HEIGHT = 1.25

/** A text clip, approximately as the export draws it. */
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
        // The stroke is drawn behind the letters, so that they keep their shape.
        WebkitTextStroke: outline && `${Math.max(1, share * 4)}px ${outline}`,
        paintOrder: 'stroke fill',
        opacity: opacity * alpha,
      }}
    >
      {text}
    </p>
  )
}
