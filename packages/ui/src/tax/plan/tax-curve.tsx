import type { TaxCurvePoint } from '@pelmoria/contract'
import { man } from '../amounts'
import { TAX_UI } from '../texts'

const LEFT = 8
const RIGHT = 312
const TOP = 10
const BOTTOM = 122
const LABELS = 136

/** Maps the range of the values to the range between two coordinates. */
const axis = (values: number[], start: number, end: number) => {
  const least = Math.min(...values)
  const most = Math.max(...values)
  const at = (value: number) =>
    (start + ((value - least) / Math.max(most - least, 1)) * (end - start)).toFixed(1)
  return { least, most, at }
}

/**
 * Plots the monthly net income against the monthly contract amount. `threshold` is the yearly revenue that makes
 * double-entry books compulsory.
 */
export const TaxCurve = ({ points, threshold }: { points: TaxCurvePoint[]; threshold: number }) => {
  if (points.length < 2) return null
  const x = axis(
    points.map(({ monthly }) => monthly),
    LEFT,
    RIGHT,
  )
  const y = axis(
    points.map(({ net }) => net),
    BOTTOM,
    TOP,
  )
  const mark = threshold / 12
  return (
    <figure className="rounded-xl border border-border p-3">
      <svg role="img" aria-label={TAX_UI.curve} viewBox="0 0 320 140" className="mx-auto w-full max-w-md">
        <line x1={LEFT} x2={RIGHT} y1={BOTTOM} y2={BOTTOM} className="stroke-border" />
        {threshold > 0 && mark >= x.least && mark <= x.most && (
          <line
            x1={x.at(mark)}
            x2={x.at(mark)}
            y1={TOP}
            y2={BOTTOM}
            strokeDasharray="3 3"
            className="stroke-warning"
          />
        )}
        <polyline
          points={points.map(({ monthly, net }) => `${x.at(monthly)},${y.at(net)}`).join(' ')}
          fill="none"
          strokeWidth={2}
          strokeLinejoin="round"
          strokeLinecap="round"
          className="stroke-info"
        />
        {/* The labels shrink with the drawing, so a narrow drawing gets a larger font. */}
        <g className="fill-muted-foreground text-lg @2xs:text-sm @sm:text-xs">
          <text x={LEFT} y={LABELS}>
            {man(x.least)}
          </text>
          <text x={RIGHT} y={LABELS} textAnchor="end">
            {man(x.most)}
          </text>
        </g>
      </svg>
      <figcaption className="mt-2 text-xs text-muted-foreground">
        {TAX_UI.curve}
        {threshold > 0 && (
          <>
            {' · '}
            <span className="inline-block text-warning">{TAX_UI.threshold(threshold)}</span>
          </>
        )}
      </figcaption>
    </figure>
  )
}
