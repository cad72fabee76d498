// Between a whiteboard's own ids and coordinates and those of its nodes on the canvas.
import type { BoardBox } from '../../whiteboard'
import { type Point, SECTION_PAD } from '../layout/geometry'
import type { BoardSection } from '../scene'

export const WB = 'wb:'

export const wbPrefix = (file: string): string => `${WB}${file}:`

/** Added to a place on the whiteboard, it gives the place inside the section. */
export const wbOrigin = ({ x, y }: BoardBox): Point => ({ x: SECTION_PAD - x, y: SECTION_PAD - y })

/** The whiteboard of a node, and the node's id there. No file name holds a colon. */
export const itemOf = (sections: readonly BoardSection[], nodeId: string) => {
  const section = sections.find(({ entry }) => nodeId.startsWith(wbPrefix(entry.file.name)))
  if (!section) return undefined
  const file = section.entry.file.name
  return { section, file, id: nodeId.slice(wbPrefix(file).length) }
}

/** Only the ids of the first whiteboard among them. */
export const ofOneBoard = (sections: readonly BoardSection[], nodeIds: Iterable<string>): Set<string> => {
  const ids = [...nodeIds]
  const file = ids.map((id) => itemOf(sections, id)).find(Boolean)?.file
  return new Set(file === undefined ? [] : ids.filter((id) => id.startsWith(wbPrefix(file))))
}
