/*
 * Builds an automatic updater and a set of harness methods over the same `harness` store and the
 * same Claude path. Events and `start` reach the updater only if `world.harnessKeepCurrent` is
 * set, while `stop` reaches it in either case.
 */
import type { Area } from '../../area'
import type { Core } from '../../core'
import { AutoUpkeep, harnessMethods } from '../../harness'
import type { BaseNeeds } from './base-needs'
import type { Claude } from './claude'
import type { Providers } from './providers'

interface UpkeepNeeds extends BaseNeeds {
  claude: Claude
  providers: Providers
}

/** Updates the plug-in and the other programs that agents use. */
export const createUpkeep = (
  { clock, emit, log }: Core,
  { world, stores, claude, providers }: UpkeepNeeds,
) => {
  const { harness, programs, projects } = stores
  const { saveGeminiKey, clearGeminiKey } = providers
  const auto = new AutoUpkeep({
    harness,
    programs,
    clock,
    log: (kind, detail) => log(kind, null, detail),
    claude: claude.path,
    // A string from `world.codexLaunch()` is not a launch, so the updater gets null in its place.
    codexLaunch() {
      const launch = world.codexLaunch()
      return typeof launch === 'string' ? null : launch
    },
    projects: () => projects.list(),
  })
  return {
    methods: [
      harnessMethods({ harness, claude: claude.path, projects, clock, emit, saveGeminiKey, clearGeminiKey }),
    ],
    onEvent: world.harnessKeepCurrent ? auto.onEvent : undefined,
    start(): void {
      // Outside the condition, so it runs even without automatic updates.
      claude.readVersion()
      if (world.harnessKeepCurrent) auto.start()
    },
    stop: () => auto.stop(),
  } satisfies Area
}
