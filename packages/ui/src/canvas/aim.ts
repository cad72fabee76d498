import type { DesignFrame } from '@pelmoria/contract'
import type { BoardEntry } from '../whiteboard'
import type { CanvasFocus } from './canvas-focus'
import type { Rect } from './layout/geometry'
import { newest, type Scene } from './scene'

/** A request to show the latest change of a kind. `stale` is the list that does not contain the change yet. */
export interface Aim {
  kind: CanvasFocus
  stale: unknown
}

export interface AimTarget {
  rect: Rect
  /** Undefined for a frame without a section. */
  section?: string
  frame?: DesignFrame
  board?: BoardEntry
}

const listOf = (kind: CanvasFocus, scene: Scene) =>
  ({ design: scene.frames, system: scene.cards, board: scene.boards })[kind]

export const aimAt = (kind: CanvasFocus, scene: Scene | undefined): Aim => ({
  kind,
  stale: scene && listOf(kind, scene),
})

/** Where the latest change is drawn. Undefined until the list has been reloaded, and for an empty list. */
export const targetOf = ({ kind, stale }: Aim, scene: Scene): AimTarget | undefined => {
  if (listOf(kind, scene) === stale) return undefined
  if (kind === 'system') return scene.system && { rect: scene.system, section: scene.system.key }
  if (kind === 'board') {
    const rect = newest(scene.boardSections, ({ entry }) => entry.file.updatedAt)
    return rect && { rect, section: rect.key, board: rect.entry }
  }
  const frame = newest(scene.frames, ({ updatedAt }) => updatedAt)
  const box = scene.frameBoxes.find(({ name }) => name === frame?.name)
  const section = scene.frameSections.find(({ key }) => key === box?.key)
  return box && { rect: section ?? box, section: section?.key, frame }
}
