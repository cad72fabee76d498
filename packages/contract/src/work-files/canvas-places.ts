import { fields, isRecord } from '../common'

export const CANVAS_PLACES_FILE = '.pelmoria/board.json'
export const PLACES_MAX_BYTES = 64 * 1024

const PLACES_MAX = 300
const FAR = 10_000_000
const SECTION_KEY = /^(system|(design|deck|board):\P{Cc}{1,160})$/u

/** The positions of the canvas sections that the person moved, by section key. */
export type SectionPlaces = Record<string, { x: number; y: number }>

export interface CanvasPlaces {
  sections: SectionPlaces
  /** Null while no readable file exists. */
  updatedAt: number | null
}

const isCoordinate = (value: unknown): value is number => typeof value === 'number' && Math.abs(value) <= FAR

/** The valid entries of a places file. */
export const placesOf = (raw: unknown): SectionPlaces => {
  const places: [string, SectionPlaces[string]][] = []
  for (const [key, place] of Object.entries(fields(fields(raw).sections))) {
    if (places.length === PLACES_MAX) break
    if (!SECTION_KEY.test(key) || !isRecord(place) || !isCoordinate(place.x) || !isCoordinate(place.y))
      continue
    places.push([key, { x: Math.round(place.x), y: Math.round(place.y) }])
  }
  return Object.fromEntries(places)
}
