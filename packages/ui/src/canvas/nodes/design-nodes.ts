import type { DesignFrame } from '@pelmoria/contract'
import type { Node } from '@xyflow/react'
import type { IsOwnStep } from '../../design/frame'
import { BOARD_COPY, titleOf, unreadable } from '../../whiteboard'
import { type Box, LABEL_H, sectionKey } from '../layout/geometry'
import { frameNodeId } from '../node-places'
import type { KeyedRect, Scene } from '../scene'
import { CANVAS_COPY } from '../texts'

/** "pick": the person selects elements to write notes about them. */
export type CanvasMode = 'view' | 'pick' | 'edit'

type SectionData = {
  id: string
  title: string
  /** The number of frames, cards or notes in the section. */
  n: number
  w: number
  h: number
  clickable: boolean
  movable: boolean
  /** The deck that the section's button imports. */
  deck?: string
  whiteboard?: boolean
  alert?: string
}

type FrameData = {
  frame: DesignFrame
  key: string
  w: number
  h: number
  selected: boolean
  /** Whether its page receives pointer input. */
  live: boolean
  mode: CanvasMode
  reload?: number
  isOwnStep?: IsOwnStep
}

export type SectionNodeType = Node<SectionData, 'section'>
export type FrameNodeType = Node<FrameData, 'frame'>

interface Options {
  mode: CanvasMode
  selected?: string
  interacting: boolean
  movable: boolean
  importable: boolean
  reloads: ReadonlyMap<string, number>
  isOwnStep?: IsOwnStep
}

const DECK = sectionKey('deck', '')

/** The sections, frames and cards of a scene, each parent before its children. */
export const designNodes = (
  scene: Scene,
  { mode, selected, interacting, movable, importable, reloads, isOwnStep }: Options,
): (SectionNodeType | FrameNodeType)[] => {
  const sectionNode = (
    area: KeyedRect,
    data: Pick<SectionData, 'title' | 'n'> & Partial<SectionData>,
    parent?: KeyedRect,
  ): SectionNodeType => ({
    ...fixedNode(area, parent),
    type: 'section',
    // Clicks on a whiteboard's section go to its notes and to the background.
    style: { pointerEvents: data.whiteboard ? 'none' : 'all' },
    data: { id: area.key, w: area.w, h: area.h, clickable: mode === 'view', movable, ...data },
  })

  const frameNodes = (
    frames: readonly DesignFrame[],
    boxes: Box[],
    mode: CanvasMode,
    parentOf: (box: Box) => KeyedRect | undefined,
  ) =>
    boxes.flatMap((box, index): FrameNodeType[] => {
      const frame = frames[index]
      if (!frame) return []
      const { name: key, x, y, w, h } = box
      const live = mode !== 'view' || (key === selected && interacting)
      const reload = reloads.get(key)
      const data = { frame, key, w, h, selected: key === selected, live, mode, reload, isOwnStep }
      const labelled = { key: frameNodeId(key), x, y: y - LABEL_H, w, h: h + LABEL_H }
      return [{ ...fixedNode(labelled, parentOf(box)), type: 'frame', style: { pointerEvents: 'all' }, data }]
    })

  const { frames, cards, system, frameSections, cardGroups } = scene
  return [
    ...frameSections.map((section) => {
      const { key, title, boxes } = section
      const deck = importable && key.startsWith(DECK) ? title : undefined
      return sectionNode(section, { title, n: boxes.length, deck })
    }),
    ...(system ? [sectionNode(system, { title: CANVAS_COPY.kindSystem, n: cards.length })] : []),
    ...cardGroups.map((group) =>
      sectionNode(group, { title: group.title, n: group.boxes.length, movable: false }, system),
    ),
    ...scene.boardSections.map((section) => {
      const { file, parsed, board } = section.entry
      return sectionNode(section, {
        title: titleOf(file, parsed),
        n: board?.notes.length ?? 0,
        clickable: true,
        whiteboard: true,
        alert: unreadable(parsed) ? BOARD_COPY.unreadable(parsed.error) : undefined,
      })
    }),
    ...frameNodes(frames, scene.frameBoxes, mode, (box) => frameSections.find(({ key }) => key === box.key)),
    ...frameNodes(
      cards,
      scene.cardBoxes,
      'view',
      (box) => cardGroups.find(({ key }) => key === box.key) ?? system,
    ),
  ]
}

const fixedNode = ({ key, x, y, w, h }: KeyedRect, parent?: KeyedRect) => ({
  id: key,
  parentId: parent?.key,
  position: { x: x - (parent?.x ?? 0), y: y - (parent?.y ?? 0) },
  ...sized(w, h),
  selectable: false,
  draggable: false,
})

/** Gives React Flow the size, which it would otherwise measure for every new node object. */
export const sized = (width?: number, height?: number) => ({
  width,
  height,
  measured: { width, height },
  handles: [],
})
