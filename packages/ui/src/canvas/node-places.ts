import { itemOf } from './boards/board-ids'
import type { Point } from './layout/geometry'
import type { Scene } from './scene'

/** The id of the node that shows a frame or a card. */
export const frameNodeId = (key: string): string => `frame:${key}`

/** The position of a node. A note or a group has that of its whiteboard. */
export const placeOf = (scene: Scene, nodeId: string): Point | undefined =>
  [...scene.topSections, ...scene.cardGroups].find(({ key }) => key === nodeId) ??
  [...scene.frameBoxes, ...scene.cardBoxes].find(({ name }) => frameNodeId(name) === nodeId) ??
  itemOf(scene.boardSections, nodeId)?.section
