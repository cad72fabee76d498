import { applicationDataFolder } from './platform'

/** The data folder carries this name, so it never changes. */
const APPLICATION_NAME = 'pelmoria-next'

/** What the environment asks of this start. */
interface Launch {
  /** Nothing is shown until the person opens the window. */
  background: boolean
  dataFolder: string
}

export const readLaunch = (env: NodeJS.ProcessEnv, packaged: boolean): Launch => ({
  background: env.PELMORIA_BACKGROUND_LAUNCH === '1',
  dataFolder:
    env.PELMORIA_USER_DATA ||
    (!packaged && env.PELMORIA_USER_DATA_DIR) ||
    applicationDataFolder(APPLICATION_NAME, { env }),
})
