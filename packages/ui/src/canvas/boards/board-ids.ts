// Converts between a whiteboard's own ids and coordinates and those of its nodes on the canvas.
import type { BoardBox } from '../../whiteboard'
import { type Point, SECTION_PAD } from '../layout/geometry'
import type { BoardSection } from '../scene'

export const WB = 'wb:'

export const wbPrefix = (file: string): string => `${WB}${file}:`

/** The offset from coordinates on the whiteboard to those inside its section. */
export const wbOrigin = ({ x, y }: BoardBox): Point => ({ x: SECTION_PAD - x, y: SECTION_PAD - y })

/** The whiteboard that a node belongs to, and the node's id there. File names cannot contain a colon. */
export const itemOf = (sections: readonly BoardSection[], nodeId: string) => {
  const section = sections.find(({ entry }) => nodeId.startsWith(wbPrefix(entry.file.name)))
  if (!section) return undefined
  const file = section.entry.file.name
  return { section, file, id: nodeId.slice(wbPrefix(file).length) }
}

/** Keeps only the ids of the first whiteboard among them. */
export const ofOneBoard = (sections: readonly BoardSection[], nodeIds: Iterable<string>): Set<string> => {
  const ids = [...nodeIds]
  const file = ids.map((id) => itemOf(sections, id)).find(Boolean)?.file
  return new Set(file === undefined ? [] : ids.filter((id) => id.startsWith(wbPrefix(file))))
}
