import { applicationDataFolder } from './platform/os/person-folders'

/** Stored data depends on this name, so it must never change. */
const DATA_FOLDER_NAME = 'pelmoria-next'

/** The settings of this start, from environment variables. */
interface Launch {
  /** Run the browser headless, so that no window is ever shown. */
  background: boolean
  dataFolder: string
}

export const readLaunch = (env: NodeJS.ProcessEnv, packaged: boolean): Launch => ({
  background: env.PELMORIA_BACKGROUND_LAUNCH === '1',
  dataFolder:
    env.PELMORIA_USER_DATA ||
    (!packaged && env.PELMORIA_USER_DATA_DIR) ||
    applicationDataFolder(DATA_FOLDER_NAME, { env }),
})
