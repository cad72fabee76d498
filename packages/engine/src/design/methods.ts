/*
 * Answers the design calls: listings of the design folder and the design system, and edits, undo,
 * redo and assets. A listing first makes sure that its folder is watched, then waits in the queue
 * for lists, where callers for the same folder share one answer. The other calls go to the canvas
 * and name no queue.
 */
import { existsSync } from 'node:fs'
import type { DesignMethods, FrameListing } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { FolderBoards } from '../folder-boards'
import type { Canvas } from './canvas'
import { designDir, designSystemDir } from './design-folders'

/** Calls with the same `queue` run one after the other. */
export type WithCanvas = <T>(
  work: (canvas: Canvas) => T | Promise<T>,
  queue?: 'edits' | 'lists',
) => Promise<T>

interface DesignDeps {
  cwdOf(sessionKey: string): string
  designs: FolderBoards
  designSystems: FolderBoards
  withCanvas: WithCanvas
}

export const designMethods = ({
  cwdOf,
  designs,
  designSystems,
  withCanvas,
}: DesignDeps): Handlers<DesignMethods> => {
  /** Queued listings by folder. Callers that ask for the same folder share one. */
  const waiting = new Map<string, Promise<FrameListing>>()
  // A caller that finds a queued listing gets its answer and its own `run` is ignored, so one
  // folder must stand for one kind of listing.
  const list = (dir: string, run: (canvas: Canvas) => Promise<FrameListing>): Promise<FrameListing> => {
    const answer =
      waiting.get(dir) ??
      withCanvas((canvas) => {
        // The entry goes when the work starts, not when it ends. A request that comes during a
        // listing may follow a newer change, so it queues a fresh one.
        waiting.delete(dir)
        return run(canvas)
      }, 'lists')
    waiting.set(dir, answer)
    return answer
  }
  return {
    'design.list': async ({ sessionKey, have = [] }) => {
      const cwd = cwdOf(sessionKey)
      designs.watch(sessionKey, cwd)
      designSystems.watch(sessionKey, cwd)
      const { frames, marks = [], ...listing } = await list(designDir(cwd), (canvas) => canvas.list(cwd))
      // Marks and frames match by index. With marks ["m1", "m2"] and have ["m1"], the first frame
      // keeps its place but comes with empty HTML, and the second comes whole.
      const had = new Set(have)
      return {
        ...listing,
        marks,
        frames: frames.map((frame, at) => (had.has(marks[at] ?? '') ? { ...frame, html: '' } : frame)),
      }
    },
    'designSystem.list': ({ sessionKey }) => {
      const cwd = cwdOf(sessionKey)
      designSystems.watch(sessionKey, cwd)
      // Every chat asks for this when it opens, and most projects have no design system. Do not load the canvas for
      // those.
      const dir = designSystemDir(cwd)
      return existsSync(dir) ? list(dir, (canvas) => canvas.listDesignSystem(cwd)) : { dir, frames: [] }
    },
    'design.edit': (p) => withCanvas((canvas) => canvas.edit(p)),
    'design.batch': (p) => withCanvas((canvas) => canvas.batch(p)),
    'design.undo': (p) => withCanvas((canvas) => canvas.undo(p)),
    'design.redo': (p) => withCanvas((canvas) => canvas.redo(p)),
    'design.assets': (p) => withCanvas((canvas) => canvas.assets(p)),
    'design.addAsset': (p) => withCanvas((canvas) => canvas.addAsset(p)),
  }
}
