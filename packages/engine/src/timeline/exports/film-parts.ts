import { availableMemory } from '../../agents'
import type { FilmPart, RenderGraph } from '../render/film-graph'
import { fitsMemory } from '../render/run-with-graph'
import { TIMELINE_COPY } from '../texts'

/** The share of the free memory that is used, since other programs may need more meanwhile. */
const SHARE_OF_FREE = 0.5

/** Halves a part of a film until ffmpeg can hold the clips of each piece in memory. */
export const filmParts = (
  whole: FilmPart,
  draw: (part: FilmPart) => RenderGraph,
  freeMemory = availableMemory,
): FilmPart[] => {
  const free = freeMemory()
  if (fitsMemory(draw(whole), free)) return [whole]
  const halve = ({ from, to }: FilmPart): FilmPart[] => {
    if (fitsMemory(draw({ from, to }), free * SHARE_OF_FREE)) return [{ from, to }]
    const middle = Math.floor((from + to) / 2)
    if (middle === from) throw new Error(TIMELINE_COPY.tooManyClips)
    return [...halve({ from, to: middle }), ...halve({ from: middle, to })]
  }
  return halve(whole)
}
