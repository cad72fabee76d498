/*
 * Connects the engine's `image.local.*` calls to one `LocalImage`, which holds all state and does
 * the work. The handlers only pass arguments on and answer with a plain ok, except for the status.
 * An ok to an install, uninstall or download means that it has begun; how it ends is told by the
 * status and its events.
 */
import { fileURLToPath } from 'node:url'
import type { LocalImageMethods } from '@pelmoria/contract'
import type { Area } from '../area'
import type { Core, Handlers } from '../core'
import { LocalImage } from './local/local-image'
import type { LocalImageWorld } from './local-image-world'

/**
 * Resolved relative to this module, and used only if the world names no script of its own.
 */
const sourceScript = () => fileURLToPath(new URL('./local/worker/worker.py', import.meta.url))

/** Manages and runs the picture models of this PC. */
export const localImageArea = ({ dataDir, clock, emit, log }: Core, world: LocalImageWorld) => {
  // `imageLocal` is spread last, so it can replace any dependency listed before it, including the
  // script and `fetch`.
  const images = new LocalImage({
    dataDir,
    clock,
    emit,
    log: (kind, detail) => log(kind, null, detail),
    keys: world.imageKeys,
    script: world.imageWorkerScript ?? sourceScript(),
    fetch: world.modelFetch,
    ...world.imageLocal,
  })
  const ok = { ok: true } as const
  const methods: Handlers<LocalImageMethods> = {
    'image.local.status': ({ refresh }) => images.status(refresh === true),
    'image.local.install': async () => {
      await images.install()
      return ok
    },
    'image.local.uninstall': () => {
      images.uninstall()
      return ok
    },
    'image.local.cancel': ({ model }) => {
      images.cancel(model)
      return ok
    },
    'image.local.download': ({ model }) => {
      images.download(model)
      return ok
    },
    'image.local.removeModel': async ({ model }) => {
      await images.removeModel(model)
      return ok
    },
    'image.local.setToken': async ({ token }) => {
      await images.setToken(token)
      return ok
    },
    'image.local.clearToken': () => {
      images.clearToken()
      return ok
    },
  }
  return {
    images,
    methods: [methods],
    // A getter behind a function, so each call sees the present state.
    workingAlone: () => images.fetching,
    stop: () => images.stop(),
  } satisfies Area & { images: LocalImage }
}
