import type { DesignFrame, DesignMessage, EngineClient } from '@pelmoria/contract'
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useTemporary, useWindowEvent } from '../kit'
import { CANVAS_URL, pickStore, REGION_TAG } from '../picked'
import { draftKeyOf, keptState, useSay } from '../unsaved'
import { useBoards } from '../whiteboard'
import { useBoardControls } from './boards/use-board-controls'
import type { CanvasFocus } from './canvas-focus'
import type { Point } from './layout/geometry'
import { frameNodeId } from './node-places'
import { type CanvasMode, designNodes } from './nodes/design-nodes'
import type { CanvasHandlers } from './nodes/handlers'
import { CANVAS_COPY } from './texts'
import { useScene } from './use-scene'

const TOAST_MS = 4000
/** After the person leaves the edit mode, a frame may still report its last text edit within this time. */
const LAST_EDIT_MS = 1000

export interface CanvasProps {
  client: EngineClient
  sessionKey: string
  /** "whiteboard" shows only whiteboards. */
  board?: 'design' | 'whiteboard'
  /** Enables the mode in which the person collects notes for the composer. */
  notes?: boolean
  focus?: CanvasFocus
  /** Inserts a text into the composer. */
  onAsk?: (text: string) => void
  onOpenDoc?: (name: string) => void
  /** Opens a deck in the slides tool. Without it, decks cannot be imported. */
  onSlides?: (deck: string) => void
}

/** A selected element or region, for which the person is writing a note. */
export interface PendingPick {
  frame: string
  tag: string
  selector: string
  text: string
  html: string
}

/** A note that the person has begun to type. `pick` is what they began it on. */
export interface NoteDraft {
  pick: PendingPick
  text: string
}

const isSameElement = (a: PendingPick, b: PendingPick) =>
  a.frame === b.frame && a.selector === b.selector && a.text === b.text

export type Canvas = ReturnType<typeof useCanvas>

/**
 * The state of one conversation's canvas. The client, the conversation and the kind of board must not change while it
 * is mounted.
 */
export const useCanvas = (props: CanvasProps) => {
  const { client, sessionKey, board, notes, focus, onOpenDoc, onSlides } = props
  const [toastText, showToast] = useTemporary<string>(TOAST_MS)
  const toast = useSay(showToast)
  const whiteboards = useBoards(client, sessionKey, onOpenDoc, (text) => text === toastText)
  const { note, setNote } = whiteboards
  useEffect(() => {
    if (note !== undefined) toast(note)
    setNote(undefined)
  }, [note, setNote, toast])

  const [chosenMode, setMode] = useState<CanvasMode>('view')
  const [pressedNode, setPressedNode] = useState<string>()
  /** The frame in which the person is dragging or typing. */
  const [busyFrame, setBusyFrame] = useState<string>()
  useWindowEvent('pointerup', () => setPressedNode(undefined), true)
  useWindowEvent('pointercancel', () => setPressedNode(undefined), true)

  const { scene, omittedCount, viewport, camera, designs, places, reloads, movable } = useScene({
    client,
    sessionKey,
    withDesigns: board !== 'whiteboard',
    focus,
    whiteboards,
    toast,
    held: pressedNode ?? (busyFrame === undefined ? undefined : frameNodeId(busyFrame)),
    onBoardAimed: (file) => boards.choose(file),
  })
  const boards = useBoardControls(whiteboards, scene, camera)

  const mode = scene?.frames.length ? chosenMode : 'view'
  const lastEditDeadline = useRef(0)
  const [selected, setSelected] = useState<string>()
  const [interacting, setInteracting] = useState(false)
  const notePlace = `${draftKeyOf(client, sessionKey)}:canvas-note`
  const noteDraft = keptState<NoteDraft | undefined>(notePlace, undefined)
  const [restoredPick] = useState(() => (notes ? noteDraft.get()?.pick : undefined))
  const [pending, setPending] = useState(restoredPick)
  const [moving, setMoving] = useState<{ id: string; position: Point }>()

  const select = (key?: string) => {
    if (key !== selected) setInteracting(false)
    setSelected(key)
  }

  /** Adds the typed note to those that go with the next message. */
  const addNote = () => {
    const { pick, text = '' } = noteDraft.get() ?? {}
    noteDraft.set(undefined)
    if (!pick || !text.trim()) return
    const { frame, ...element } = pick
    const source = { url: CANVAS_URL + frame, title: frame, image: null }
    pickStore.add(sessionKey, { ...source, ...element, note: text.trim() })
    toast(CANVAS_COPY.noteAdded)
  }

  /** A typed text stays with the element that it was begun on: when another one is picked, it becomes a note. */
  const beginNote = (pick: PendingPick) => {
    const draft = noteDraft.get()
    if (draft && isSameElement(draft.pick, pick)) noteDraft.set({ ...draft, pick })
    else addNote()
    setPending(pick)
    select(pick.frame)
  }

  const handlePick = (frame: string, message: DesignMessage) => {
    if (message.type === 'picked') {
      const { tag, selector, text, html } = message
      beginNote({ frame, tag, selector, text, html })
    } else if (message.type === 'region') {
      const { x, y, w, h, text } = message
      beginNote({ frame, tag: REGION_TAG, selector: `x=${x} y=${y} w=${w} h=${h}`, text, html: '' })
    }
  }

  const endNote = () => {
    noteDraft.set(undefined)
    setPending(undefined)
    viewport.current?.focus() // The frame still has the focus, and its keys do not reach the canvas.
  }

  const handleEdit = (frame: DesignFrame, message: DesignMessage) => {
    if (message.type === 'edit-miss')
      return toast(message.text ? CANVAS_COPY.editMissText : CANVAS_COPY.editMiss)
    if (message.type === 'edit') designs.edit(frame, [message])
    else if (message.type === 'edits') designs.edit(frame, message.items)
    else if (message.type === 'key' && (message.key === 'undo' || message.key === 'redo'))
      designs[message.key]()
  }

  const current: CanvasHandlers = {
    message(frame, key, message) {
      if (message.type === 'height') {
        if (frame.height !== null) return
        camera.onHeightReported(key)
        designs.setHeight(key, message.height)
        return
      }
      if (key !== frame.name) return // a card of the design system, which cannot be edited or picked from
      designs.handleMessage(message)
      if (message.type === 'busy') setBusyFrame(message.busy ? key : undefined)
      if (message.type === 'ready' && key === busyFrame) setBusyFrame(undefined)
      const isLastEdit = message.type === 'edit' && performance.now() < lastEditDeadline.current
      if (mode === 'edit' || isLastEdit) handleEdit(frame, message)
      else if (mode === 'pick') handlePick(key, message)
    },
    pick: select,
    fitFrame(key) {
      if (scene) camera.fit([...scene.frameBoxes, ...scene.cardBoxes].filter(({ name }) => name === key))
    },
    fitSection(id) {
      if (!scene) return
      camera.fit([...scene.topSections, ...scene.cardGroups].filter(({ key }) => key === id))
      const section = scene.boardSections.find(({ key }) => key === id)
      if (section) boards.choose(section.entry.file.name)
    },
    moveSection(id, dx, dy, done) {
      const section = scene?.topSections.find(({ key }) => key === id)
      const position = section && { x: section.x + dx, y: section.y + dy }
      camera.stopAutoFit()
      setMoving(position && !done ? { id, position } : undefined)
      if (position && done && (dx !== 0 || dy !== 0)) places.place(id, position)
    },
    async importDeck(deck) {
      const folder = await designs.importDeck(deck)
      if (folder) onSlides?.(folder)
    },
  }
  const handlers = useRef(current)
  useLayoutEffect(() => {
    handlers.current = current
  })

  const importable = onSlides !== undefined
  const { isOwnStep } = designs
  const restingNodes = useMemo(() => {
    const options = { mode, selected, interacting, movable, importable, reloads, isOwnStep }
    return scene ? designNodes(scene, options) : []
  }, [scene, mode, selected, interacting, movable, importable, reloads, isOwnStep])
  const nodes = useMemo(
    () => [
      ...restingNodes.map((node) => (node.id === moving?.id ? { ...node, position: moving.position } : node)),
      ...boards.nodes,
    ],
    [restingNodes, moving, boards.nodes],
  )

  return {
    scene,
    omittedCount,
    viewport,
    camera,
    designs,
    whiteboards,
    boards,
    handlers,
    nodes,
    toast: toastText,
    mode,
    chooseMode(next: CanvasMode) {
      if (mode === 'edit') lastEditDeadline.current = performance.now() + LAST_EDIT_MS
      setMode(next)
      setBusyFrame(undefined)
      if (!noteDraft.get()) setPending(undefined)
      setInteracting(false)
      if (next !== 'view') camera.stopAutoFit()
    },
    /** Handles the keys for undo and redo, also for a focused button of the toolbar. */
    keyDown(event: KeyboardEvent) {
      if (mode !== 'edit' || !(event.metaKey || event.ctrlKey)) return
      const { code, shiftKey } = event
      if (code !== 'KeyZ' && (code !== 'KeyY' || shiftKey)) return
      event.preventDefault()
      designs[code === 'KeyY' || shiftKey ? 'redo' : 'undo']()
    },
    selected,
    select,
    /** Call it with the id of the pressed node, or with "" for the background. */
    press: setPressedNode,
    interacting,
    toggleInteracting() {
      camera.stopAutoFit()
      setInteracting(!interacting)
    },
    noteForm: pending && {
      pick: pending,
      place: notePlace,
      takesFocus: pending !== restoredPick,
      onAdd() {
        addNote()
        endNote()
      },
      onCancel: endNote,
    },
  }
}
