// The radar's geometry. The centre is 0, 0 and y grows downwards, so angles grow clockwise and -90 is straight up.
import type { ProjectView, SessionView } from '@pelmoria/contract'
import { DAY_MS, dayStart } from './days'
import { COLD_DAYS, isLive, type Lane, type SessionState, sessionState } from './lanes'

/**
 * The radii: `inner` is the present, `midnight` the start of today, `edge` the start of yesterday and `r` the rim.
 * `perSlice` is the largest number of points that are drawn for a project.
 */
export const RADAR = { r: 290, midnight: 150, edge: 250, inner: 44, perSlice: 6 } as const

export const LABEL_X = RADAR.r + 28
const LABEL_GAP = 30
const DRIFTING_MAX = 5

type Position = { x: number; y: number }
type Label = Position & { anchor: 'start' | 'middle' | 'end' }

export interface Slice {
  name: string
  projectId: string
  from: number
  to: number
  label: Label
  cold: boolean
  /** How many of the project's conversations are not drawn. */
  hidden: number
}

export interface Point extends Position {
  s: SessionView
  project: ProjectView
  state: SessionState
  /** Days since the last activity, with fractions. */
  days: number
  labeled: boolean
  label: Label
  shown: boolean
}

export const polar = (degrees: number, radius: number): Position => {
  const angle = (degrees * Math.PI) / 180
  return { x: Math.cos(angle) * radius, y: Math.sin(angle) * radius }
}

/** How far from the centre a time is drawn. Today and yesterday have a band each; older times are on the edge. */
export const radarRadius = (time: number, now: number): number => {
  const { inner, midnight, edge } = RADAR
  const [at, today, yesterday] = [Math.min(time, now), dayStart(now), dayStart(now, 1)]
  if (at >= today) return inner + ((now - at) / Math.max(1, now - today)) * (midnight - inner)
  return at >= yesterday ? midnight + ((today - at) / (today - yesterday)) * (edge - midnight) : edge
}

/** On the left and right, a project's name runs from the rim inwards. */
const sliceLabel = (middle: number): Label => {
  const { x: cos, y: sin } = polar(middle, 1)
  const y = sin * (RADAR.r - 20) + 4
  if (Math.abs(cos) <= 0.5) return { x: cos * (RADAR.r - 20), y, anchor: 'middle' }
  return { x: cos * (RADAR.r - 10), y, anchor: cos > 0 ? 'end' : 'start' }
}

/** Only the first conversations of a lane are drawn. They are the most pressing ones. */
const pointsOf = (
  { project, sessions }: Lane,
  { from, to }: Slice,
  now: number,
  selected?: string,
): Point[] => {
  const drawn = Math.min(sessions.length, RADAR.perSlice)
  const [latest] = sessions.toSorted((a, b) => b.updatedAt - a.updatedAt)
  return sessions.map((s, index) => {
    const shown = index < drawn
    const state = sessionState(s, now)
    const angle = from + ((to - from) * ((shown ? index : 0) + 1)) / (drawn + 1)
    const { x, y } = polar(angle, radarRadius(s.updatedAt, now))
    const label: Label = x < 0 ? { x: -LABEL_X, y, anchor: 'end' } : { x: LABEL_X, y, anchor: 'start' }
    const days = Math.max(0, (now - s.updatedAt) / DAY_MS)
    const labeled = shown && (isLive(state) || s === latest || s.key === selected)
    return { s, project, state, x, y, days, label, shown, labeled }
  })
}

/** Moves each label down until it does not overlap the one above it on the same side. */
const placeLabels = (points: readonly Point[], gap: number) => {
  const floors = new Map<number, number>()
  for (const { label } of points.filter(({ labeled }) => labeled).sort((a, b) => a.y - b.y)) {
    label.y = Math.max(label.y, floors.get(label.x) ?? Number.NEGATIVE_INFINITY)
    floors.set(label.x, label.y + gap)
  }
}

/**
 * A slice for each lane, clockwise from the top, and a point for each conversation. The labels are spaced for text that
 * is drawn `zoom` times as large. The `selected` conversation has a label if its point is drawn.
 */
export const radarLayout = (lanes: readonly Lane[], now: number, zoom = 1, selected?: string) => {
  const width = 360 / Math.max(1, lanes.length)
  const slices: Slice[] = []
  const points: Point[] = []
  for (const [index, lane] of lanes.entries()) {
    const from = -90 + index * width
    const slice: Slice = {
      name: lane.project.name,
      projectId: lane.project.id,
      from,
      to: from + width,
      label: sliceLabel(from + width / 2),
      cold: lane.state === 'cold',
      hidden: Math.max(0, lane.sessions.length - RADAR.perSlice),
    }
    slices.push(slice)
    points.push(...pointsOf(lane, slice, now, selected))
  }
  placeLabels(points, LABEL_GAP * zoom)
  return { slices, points }
}

/** The quiet conversations without activity for a week, the most recent first, and at most five. */
export const drifting = (points: readonly Point[]) =>
  points
    .filter(({ days, state }) => days >= COLD_DAYS && !isLive(state))
    .sort((a, b) => a.days - b.days)
    .slice(0, DRIFTING_MAX)
