/*
 * Builds the app store and its methods on the engine's core, and turns each change into events for
 * the pages.
 */
import path from 'node:path'
import { AppStore, appMethods, usedApps } from '../apps'
import type { EngineCore } from './engine-core'

export type Apps = ReturnType<typeof createApps>

/** The larger features that the person switches on. */
export const createApps = (core: EngineCore) => {
  const { db, dataDir, emit, world } = core
  const store = new AppStore({
    ...core,
    // Given as a function, so the folders are searched when the store first needs an answer and
    // not while the engine is being built.
    used: () =>
      usedApps({ db, dataDir, folders: [world.zunDir], meetingsDir: path.join(dataDir, 'meetings') }),
    changed: (apps) => {
      emit({ type: 'apps.changed', apps })
      emit({ type: 'checks.changed' })
    },
  })
  return { store, methods: [appMethods(store)] }
}
