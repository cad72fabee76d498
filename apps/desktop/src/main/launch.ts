import { applicationDataFolder } from './platform/os/person-folders'

/** Also the name of the data folder, so it must never change. */
const APPLICATION_NAME = 'pelmoria-next'

/** The settings of this start, from environment variables. */
interface Launch {
  /** Show no window until the person opens it. */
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
