/*
 * Connects the installation of programs and the GitHub methods with the rest of the engine. An
 * install ends in a callback that reads the Claude version again if that program was the one
 * installed, and then emits `harness.changed`.
 */
import path from 'node:path'
import type { Area } from '../../area'
import type { Core } from '../../core'
import { githubMethods, ownLoginWorks, Setup, setupMethods } from '../../setup'
import type { BaseNeeds } from './base-needs'
import type { Claude } from './claude'
import type { Projects } from './projects'

interface SetupNeeds extends BaseNeeds, Pick<Projects, 'addProject'> {
  claude: Claude
  relink(): void
}

/** Installs the programs that are missing on a new PC, and signs in to GitHub. */
export const createSetup = (
  { emit, log }: Core,
  { world, stores, claude, addProject, relink }: SetupNeeds,
) => {
  const { accounts, gh, programs, projects } = stores
  // The path is read at each call, because `switchClaudeFrom` can change which program is used.
  const ownLogin = world.ownLogin ?? (() => ownLoginWorks(programs, claude.path(), world.userConfigDir))
  const setup = new Setup({
    programs: programs.withRunner(world.setupRun),
    sites: world.sites,
    log: (kind, detail) => log(kind, null, detail),
    claude: claude.path,
    switchClaudeFrom(program) {
      const hasAnother = claude.switchFrom(program)
      // Without a switch the known version still applies, so it is read again only after one.
      if (hasAnother) claude.readVersion()
      return hasAnother
    },
    // One stored account is enough; the person's own login is checked only if there are no rows.
    loggedIn: async () => accounts.rows().length > 0 || ownLogin(),
  })
  const projectsFolder = path.join(world.zunDir, 'projects')
  return {
    methods: [
      setupMethods(setup, (tool) => {
        if (tool === 'claude') claude.readVersion()
        emit({ type: 'harness.changed' })
      }),
      githubMethods({ gh, projects, addProject, projectsFolder, relink, emit, log }),
    ],
  } satisfies Area
}
