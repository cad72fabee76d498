import { fields, PANEL_TOOLS, type PanelTool } from '@pelmoria/contract'
import { centred, type Display, overlap, type Rect, readRect, rounded } from '../platform'

const PANEL_DEFAULT = { width: 960, height: 760 }
const AUDIENCE_SIZE = { width: 1280, height: 720 }
const LEAST_SAVED = { width: 200, height: 150 }
/** Saved bounds are used only if at least the area of a square with this side is visible on their display. */
const MIN_VISIBLE = 80

/** The position of a tool's window when it was last closed. `bounds` is validated when it is used. */
interface SavedPlace {
  bounds?: unknown
  displayId: number
}

export type SavedPlaces = Partial<Record<PanelTool, SavedPlace>>

export const readSavedPlaces = (stored: unknown): SavedPlaces => {
  const saved: SavedPlaces = {}
  for (const tool of PANEL_TOOLS) {
    const { bounds, displayId } = fields(fields(stored)[tool])
    if (typeof displayId === 'number') saved[tool] = { bounds, displayId }
  }
  return saved
}

/** The saved bounds if they are still visible; otherwise the middle of the primary display. */
export const placeFor = (saved: SavedPlace | undefined, displays: Display[], primary: Display): Rect => {
  const bounds = readRect(saved?.bounds)
  const display = displays.find(({ id }) => id === saved?.displayId)
  const usable =
    bounds &&
    display &&
    bounds.width >= LEAST_SAVED.width &&
    bounds.height >= LEAST_SAVED.height &&
    overlap(bounds, display.workArea) >= MIN_VISIBLE ** 2
  return usable ? rounded(bounds) : centred(PANEL_DEFAULT, primary.workArea)
}

/**
 * The audience's window fills a display other than the presenter's. With a single display, it is in the middle of that
 * one.
 */
export const audiencePlace = (
  displays: Display[],
  mainOn: number | undefined,
): Rect & { fullscreen: boolean } => {
  const other = displays.find(({ id }) => id !== mainOn)
  if (other) return { ...other.bounds, fullscreen: true }
  const area = displays[0]?.workArea ?? { x: 0, y: 0, ...AUDIENCE_SIZE }
  return { ...centred(AUDIENCE_SIZE, area), fullscreen: false }
}
