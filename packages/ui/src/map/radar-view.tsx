import './radar.css'
import type { CSSProperties } from 'react'
import type { Lane } from './lanes'
import { polar, RADAR, radarLayout, type Slice } from './radar-layout'
import { DOT_LOOKS, HitArea, PointLabel, RadarPoint, shorten } from './radar-point'
import { MAP } from './texts'
import { useLabelFit } from './use-label-fit'

const NAME_MAX = 16
const SPOKE_START = 30

type Props = { lanes: readonly Lane[]; now: number; selected?: string; onPick: (key: string) => void }

/** A slice for each project. The further out a point is, the longer its conversation has been inactive. */
export const RadarView = ({ lanes, now, selected, onPick }: Props) => {
  const [frame, fit] = useLabelFit()
  const { slices, points } = radarLayout(lanes, now, fit.zoom, selected)
  // In a fixed order, since an element that moves within the document jumps instead of being animated.
  const drawn = points.filter(({ shown }) => shown).sort((a, b) => a.s.key.localeCompare(b.s.key))
  return (
    <div
      ref={frame}
      style={{ '--zoom': fit.zoom } as CSSProperties}
      className="radar relative my-auto shrink-0 select-none"
    >
      <div className="absolute inset-0 m-auto aspect-square h-145/157 overflow-hidden rounded-full bg-muted/50">
        <div className="radar-sweep size-full rounded-full" />
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a drawing with buttons in it */}
      <svg
        role="group"
        aria-label={MAP.title}
        viewBox="-490 -314 980 628"
        className="relative size-full overflow-visible"
      >
        <circle r={RADAR.r} className="fill-none stroke-border" />
        <circle r={RADAR.edge} className="fill-none stroke-border" />
        <circle r={RADAR.midnight} strokeWidth={1.5} className="fill-accent-soft/30 stroke-accent-text/50" />
        <g dominantBaseline="central" className="radar-ring-names fill-muted-foreground">
          <text x={5} y={13 * fit.zoom - RADAR.midnight}>
            {MAP.today}
          </text>
          <text x={5} y={13 * fit.zoom - RADAR.edge}>
            {MAP.yesterday}
          </text>
        </g>
        {slices.length > 1 && slices.map(({ projectId, from }) => <Spoke key={projectId} angle={from} />)}
        {drawn.map(
          (point) =>
            point.labeled && (
              <PointLabel
                key={point.s.key}
                point={point}
                now={now}
                selected={point.s.key === selected}
                {...fit}
              />
            ),
        )}
        {slices.map((slice) => (
          <SliceName key={slice.projectId} {...slice} />
        ))}
        <circle r={26} className="fill-foreground" />
        <text
          textAnchor="middle"
          dominantBaseline="central"
          className="fill-background text-xl font-semibold"
        >
          {MAP.me}
        </text>
        {drawn.map((point) => (
          <HitArea key={point.s.key} point={point} onPick={() => onPick(point.s.key)} />
        ))}
        {drawn.map((point) => (
          <RadarPoint
            key={point.s.key}
            point={point}
            now={now}
            selected={point.s.key === selected}
            onPick={() => onPick(point.s.key)}
          />
        ))}
      </svg>
    </div>
  )
}

const Spoke = ({ angle }: { angle: number }) => {
  const [inner, outer] = [polar(angle, SPOKE_START), polar(angle, RADAR.r)]
  return <line x1={inner.x} y1={inner.y} x2={outer.x} y2={outer.y} className="stroke-border" />
}

const SliceName = ({ name, label, cold, hidden }: Slice) => (
  <text
    x={label.x}
    y={label.y}
    textAnchor={label.anchor}
    className={`radar-slice-name font-semibold ${cold ? 'fill-muted-foreground' : 'fill-foreground'}`}
  >
    {shorten(name, NAME_MAX)}
    {hidden > 0 && <tspan className="fill-muted-foreground text-[0.8em] font-normal">{` +${hidden}`}</tspan>}
  </text>
)

const MARKS = [
  ['idle', MAP.chat],
  ['asking', MAP.asking],
  ['working', MAP.working],
] as const

export const Legend = () => (
  <ul
    aria-label={MAP.legend}
    className="flex flex-wrap justify-center gap-x-5 px-5 pb-4 text-xs text-muted-foreground"
  >
    {MARKS.map(([state, name]) => (
      <li key={state} className="flex items-center gap-1.5">
        <svg aria-hidden="true" viewBox="-6 -6 12 12" className="size-3">
          <circle r={5} strokeWidth={1.25} className={DOT_LOOKS[state]} />
        </svg>
        {name}
      </li>
    ))}
  </ul>
)
