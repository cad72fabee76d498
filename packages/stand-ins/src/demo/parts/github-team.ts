import { startGithub } from '../../github'
import type { DemoPart } from '../demo-part'

/** A GitHub for the team link in the settings. Opening its page for the code counts as entering the code. */
export const githubTeam: DemoPart = {
  start: async () => (await startGithub()).env,
}
