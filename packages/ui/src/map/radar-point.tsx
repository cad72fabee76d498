import type { CSSProperties, KeyboardEvent } from 'react'
import { daysAgo } from './days'
import { isLive, type SessionState, titleOf } from './lanes'
import type { Point } from './radar-layout'
import { MAP } from './texts'
import type { LabelFit } from './use-label-fit'

const TITLE_MAX = 14
const HIT_RADIUS = 26

const HOLLOW = 'fill-background stroke-muted-foreground'
export const DOT_LOOKS: Record<SessionState, string> = {
  asking: 'fill-warning stroke-warning',
  working: 'fill-accent stroke-accent-text',
  idle: HOLLOW,
  cold: HOLLOW,
}

export const shorten = (text: string, max: number) => {
  const letters = [...text]
  return letters.length > max ? `${letters.slice(0, max - 1).join('')}…` : text
}

/** Why a conversation needs the person. */
export const askingText = ({ s }: Point) => (s.asking ? MAP.asking : MAP.failed)

const stateText = ({ state, s }: Point, now: number) => {
  if (isLive(state)) return state === 'asking' ? MAP.asking : MAP.working
  const days = daysAgo(s.updatedAt, now)
  return [MAP.today, MAP.yesterday][days] ?? MAP.days(days)
}

const positionStyle = (x: number, y: number) => ({ '--at': `${x}px ${y}px` }) as CSSProperties

type Props = { point: Point; now: number; selected: boolean }

export const RadarPoint = ({ point, now, selected, onPick }: Props & { onPick: () => void }) => {
  const { s, project, state, x, y } = point
  const name = [
    titleOf(s),
    project.name,
    state === 'asking' ? askingText(point) : stateText(point, now),
  ].join(' · ')
  const keyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    onPick()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing has no button element
    <g
      role="button"
      tabIndex={0}
      aria-label={name}
      aria-pressed={selected}
      onClick={onPick}
      onKeyDown={keyDown}
      style={positionStyle(x, y)}
      className="radar-point"
      strokeWidth={2}
    >
      <title>{name}</title>
      <g pointerEvents="none">
        <circle r={HIT_RADIUS} className="radar-focus fill-none" />
        {isLive(state) && <circle r={12} fillOpacity={0.25} className={`radar-ping ${DOT_LOOKS[state]}`} />}
        {selected && <circle r={18} className="fill-none stroke-foreground" />}
      </g>
      <circle r={isLive(state) ? 12 : 10} className={`radar-dot ${DOT_LOOKS[state]}`} />
    </g>
  )
}

/**
 * Enlarges the clickable area of a point. All these areas are below all points, so that none covers a neighbouring
 * point.
 */
export const HitArea = ({ point: { x, y }, onPick }: { point: Point; onPick: () => void }) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the point itself
  <circle cx={x} cy={y} r={HIT_RADIUS} onClick={onPick} className="cursor-pointer fill-transparent" />
)

/** A point's title and state beside the radar, with a line from the point. */
export const PointLabel = ({ point, now, selected, zoom, room }: Props & LabelFit) => {
  const { s, state, x, y, label } = point
  const outwards = Math.sign(label.x)
  const width = room / zoom
  return (
    <g className="radar-label" pointerEvents="none">
      <path
        d={`M${x + outwards * 14} ${y} L${label.x - outwards * 18} ${label.y - 4} H${label.x - outwards * 6}`}
        strokeDasharray="3 4"
        className={selected ? 'fill-none stroke-foreground' : 'fill-none stroke-muted-foreground/50'}
      />
      <g style={positionStyle(label.x, label.y)} textAnchor={label.anchor}>
        {/* SVG text cannot end in an ellipsis, so this is HTML. */}
        <foreignObject x={Math.min(0, outwards * width)} y={-17} width={width} height={18}>
          <p
            style={{ textAlign: outwards < 0 ? 'right' : 'left' }}
            className="truncate text-base/4.5 font-medium"
          >
            {shorten(titleOf(s), TITLE_MAX)}
          </p>
        </foreignObject>
        <text
          y={13}
          className={state === 'asking' ? 'fill-warning text-xs' : 'fill-muted-foreground text-xs'}
        >
          {stateText(point, now)}
        </text>
      </g>
    </g>
  )
}
