/*
 * Draws a text node's lines as SVG and lays a PlacedBox over the same area. One textBlock call
 * yields the geometry for both, in canvas pixels. The box gets its position and size back as
 * fractions, and its moves and resizes go through setTextPlace to onParams. Nothing is kept here,
 * so an edit shows only once new params come in.
 */
import { finite, type Size, text } from '@pelmoria/contract'
import type { Grab } from './drawing-area'
import { PlacedBox } from './placed-box'
import { textBlock } from './text-block'
import { TOUCH } from './texts'
import { type Params, setTextPlace } from './touch-edit'

interface Props {
  canvas: Size
  params: Params
  grab: Grab
  onParams: (params: Params) => void
}

const ANCHOR = { left: 'start', center: 'middle', right: 'end' } as const

/** The text of a text node, approximately as the engine will draw it. */
export const TextLayer = ({ canvas, params, grab, onParams }: Props) => {
  // With a canvas 1000 high and the defaults, px is 80 and lineHeight 100. Two lines make a box
  // 194.4 high from y 402.8, and the baselines lie at 476.4 and 576.4.
  const { lines, px, lineHeight, ascent, anchor, align, box } = textBlock(canvas, params)
  const padding = (finite(params.box_padding) ?? 0.4) * px
  const background = text(params.box)
  // The stroke is twice outline_width because it straddles the letter's edge, and the fill,
  // painted after it, covers the inner half.
  const outline = text(params.outline)
  return (
    <>
      <svg
        viewBox={`0 0 ${canvas.width} ${canvas.height}`}
        aria-hidden="true"
        className="absolute inset-0"
        opacity={finite(params.opacity) ?? 1}
      >
        {background && (
          <rect
            x={box.x - padding}
            y={box.y - padding}
            width={box.width + 2 * padding}
            height={box.height + 2 * padding}
            fill={background}
          />
        )}
        <text
          textAnchor={ANCHOR[align]}
          fontSize={px}
          fontFamily={params.font === 'serif' ? 'serif' : 'sans-serif'}
          fontWeight={params.bold === true ? 700 : 400}
          fill={text(params.color) ?? '#ffffff'}
          stroke={outline}
          strokeWidth={outline && 2 * (finite(params.outline_width) ?? 0.06) * px}
          strokeLinejoin="round"
          paintOrder="stroke"
        >
          {lines.map((line, row) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
            <tspan key={row} x={anchor[0]} y={box.y + ascent + row * lineHeight}>
              {line || ' '}
            </tspan>
          ))}
        </text>
      </svg>
      <PlacedBox
        names={{ move: TOUCH.text, resize: TOUCH.resizeText }}
        box={box}
        canvas={canvas}
        at={[anchor[0] / canvas.width, anchor[1] / canvas.height]}
        size={px / canvas.height}
        grab={grab}
        onMove={(x, y) => onParams(setTextPlace(params, { x, y }))}
        onResize={(size) => onParams(setTextPlace(params, { size }))}
      />
    </>
  )
}
