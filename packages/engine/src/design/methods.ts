import { existsSync } from 'node:fs'
import type { DesignMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { FolderBoards } from '../folder-boards'
import type { Canvas } from './canvas'
import { designSystemDir } from './design-folders'

export type WithCanvas = <T>(work: (canvas: Canvas) => T | Promise<T>) => Promise<T>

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
}: DesignDeps): Handlers<DesignMethods> => ({
  'design.list': ({ sessionKey }) => {
    const cwd = cwdOf(sessionKey)
    designs.watch(sessionKey, cwd)
    designSystems.watch(sessionKey, cwd)
    return withCanvas((canvas) => canvas.list(cwd))
  },
  'designSystem.list': ({ sessionKey }) => {
    const cwd = cwdOf(sessionKey)
    designSystems.watch(sessionKey, cwd)
    // Every chat asks when it opens, and mostly there is none: that must not load the canvas.
    const dir = designSystemDir(cwd)
    return existsSync(dir) ? withCanvas((canvas) => canvas.listDesignSystem(cwd)) : { dir, frames: [] }
  },
  'design.edit': (p) => withCanvas((canvas) => canvas.edit(p)),
  'design.batch': (p) => withCanvas((canvas) => canvas.batch(p)),
  'design.undo': (p) => withCanvas((canvas) => canvas.undo(p)),
  'design.redo': (p) => withCanvas((canvas) => canvas.redo(p)),
  'design.assets': (p) => withCanvas((canvas) => canvas.assets(p)),
  'design.addAsset': (p) => withCanvas((canvas) => canvas.addAsset(p)),
})
