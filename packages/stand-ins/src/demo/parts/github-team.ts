import { startGithub } from '../../github'
import type { DemoPart } from '../demo-part'

/** A GitHub for the team link in the settings. It accepts the code as soon as its page is opened. */
export const githubTeam: DemoPart = {
  start: async () => (await startGithub()).env,
}
