import type { DesignFrame, EngineClient } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { usePageStore, useSubscription } from '../kit'
import type { Say } from '../unsaved'
import type { Boards } from '../whiteboard'
import { type Aim, aimAt, targetOf } from './aim'
import { Camera } from './camera'
import { type CanvasFocus, focusOf } from './canvas-focus'
import { DesignStore } from './design-store'
import { placeOf } from './node-places'
import { PlaceStore } from './place-store'
import { type Scene, sceneOf } from './scene'

interface Options {
  client: EngineClient
  sessionKey: string
  /** Without designs, only whiteboards are shown. */
  withDesigns: boolean
  focus?: CanvasFocus
  whiteboards: Boards
  toast: Say
  /** The node that the person is pressing or dragging, by its id; "" for the canvas itself. */
  held?: string
  /** Called when the view moves to a changed whiteboard. */
  onBoardAimed: (file: string) => void
}

const NO_FRAMES: readonly DesignFrame[] = []

/**
 * Loads and arranges the content of the canvas, and moves the view to changes. The scene is undefined until everything
 * has loaded.
 */
export const useScene = ({
  client,
  sessionKey,
  withDesigns,
  focus,
  whiteboards,
  toast,
  held,
  onBoardAimed,
}: Options) => {
  const viewport = useRef<HTMLDivElement>(null)
  const [{ designs, places, camera }] = useState(() => ({
    designs: new DesignStore(client, sessionKey, toast),
    places: new PlaceStore(client, sessionKey, toast),
    camera: new Camera(() => ({
      width: viewport.current?.clientWidth ?? 0,
      height: viewport.current?.clientHeight ?? 0,
    })),
  }))
  useEffect(() => {
    if (!withDesigns) return
    places.load()
    return designs.start()
  }, [withDesigns, designs, places])

  const { heights, reloads, omittedCount, ...lists } = usePageStore(designs)
  const { frames, cards } = withDesigns ? lists : { frames: NO_FRAMES, cards: NO_FRAMES }
  const { sections: saved, loaded: movable } = usePageStore(places)
  const { boards, loaded } = whiteboards
  const scene = useMemo(() => {
    if (!frames || !cards || !loaded) return undefined
    return sceneOf({ frames, cards, boards, heights, shelfHeights: camera.shelfHeights(heights), saved })
  }, [frames, cards, boards, loaded, heights, saved, camera])

  const aim = useRef<Aim>(undefined)
  const setAim = useEffectEvent((kind?: CanvasFocus) => {
    if (kind) aim.current = aimAt(kind, scene)
  })
  useLayoutEffect(() => setAim(focus), [focus])
  useSubscription(client.onEvent, (event) => setAim(focusOf(event, sessionKey, withDesigns)))

  const lastScene = useRef<Scene>(undefined)
  const showScene = useEffectEvent(() => {
    if (!scene) return
    const before = lastScene.current
    lastScene.current = scene
    const place = held && placeOf(scene, held)
    if (before && (place || held === '')) {
      // During a drag, do not move the view to changes. If the layout has moved the dragged element, keep it under the
      // pointer: otherwise the next movement would take it far away.
      if (place) camera.followElement((held && placeOf(before, held)) || place, place)
      return
    }
    const target = aim.current && targetOf(aim.current, scene)
    if (target) aim.current = undefined
    const { frame, board } = target ?? {}
    // The engine also reports the person's own saves. They must not move the view while the changed element is visible.
    const isOwnSave = (frame && designs.isOwn(frame)) || (board && whiteboards.isOwn(board.file))
    if (isOwnSave && target && camera.showsPartOf(target.rect)) return camera.showScene(scene)
    if (board) onBoardAimed(board.file.name)
    camera.showScene(scene, target)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each scene is followed once, or when nothing is held any more
  useLayoutEffect(() => showScene(), [scene, held === undefined])

  return { scene, omittedCount, viewport, camera, designs, places, reloads, movable }
}
