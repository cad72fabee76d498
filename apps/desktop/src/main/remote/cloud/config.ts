import type { Emulators } from '@pelmoria/engine'
import { isAllowedOrigin } from '@pelmoria/relay/basics'
import production from './production.json'

export interface CloudConfig {
  /** The origin of the sign-in function, the other functions, the REST interface and the change stream. */
  apiUrl: string
  /** The host of the SQL service. Only its authorize page is used. */
  supabaseUrl: string
  publishableKey: string
  relayOrigin: string
  /** If empty, the link to GitHub teams is off. */
  githubClientId: string
  /** The origin of the object storage for files in team rooms. If empty, rooms have no files. */
  roomStorageOrigin: string
  roomEmulators?: Emulators
}

const { webOrigin: PROD_WEB_ORIGIN, ...built } = production

/** The settings of a release. They are empty until a publisher fills in production.json. */
export const PROD_CONFIG: CloudConfig = built

const variable = (env: NodeJS.ProcessEnv, name: string) => env[name]?.trim() || undefined

export const originVariable = (env: NodeJS.ProcessEnv, name: string): string | undefined => {
  const value = variable(env, name)
  return value && isAllowedOrigin(value) ? value : undefined
}

/** Parses three "host:port" addresses separated by commas: sign-in service, document store and realtime database. */
const emulatorsOf = (value = ''): Emulators | undefined => {
  const [auth, store, database] = value.split(',')
  // The emulators are called without TLS, so only addresses of this PC are allowed.
  const isLocal = (address?: string): address is string => isAllowedOrigin(`http://${address}`)
  return isLocal(auth) && isLocal(store) && isLocal(database) ? { auth, store, database } : undefined
}

/** Only a development build reads its configuration from the environment. */
export const desktopConfig = (env: NodeJS.ProcessEnv, packaged: boolean): CloudConfig => {
  if (packaged) return PROD_CONFIG
  const supabaseUrl = variable(env, 'PELMORIA_SUPABASE_URL')
  return {
    apiUrl: originVariable(env, 'PELMORIA_API_URL') ?? supabaseUrl ?? PROD_CONFIG.apiUrl,
    supabaseUrl: supabaseUrl ?? PROD_CONFIG.supabaseUrl,
    publishableKey: variable(env, 'PELMORIA_SUPABASE_KEY') ?? PROD_CONFIG.publishableKey,
    relayOrigin: originVariable(env, 'PELMORIA_RELAY_ORIGIN') ?? PROD_CONFIG.relayOrigin,
    githubClientId: variable(env, 'PELMORIA_GITHUB_CLIENT_ID') ?? PROD_CONFIG.githubClientId,
    roomStorageOrigin: originVariable(env, 'PELMORIA_ROOM_STORAGE_ORIGIN') ?? PROD_CONFIG.roomStorageOrigin,
    roomEmulators: emulatorsOf(variable(env, 'PELMORIA_ROOM_EMULATORS')),
  }
}

export const isCloudConfigured = ({ apiUrl, publishableKey, relayOrigin }: CloudConfig): boolean =>
  URL.canParse(apiUrl) && publishableKey !== '' && relayOrigin !== ''

/** The origin of the cloud's web app, which opens the sign-in page in the person's browser. */
export const desktopWebOrigin = (env: NodeJS.ProcessEnv, config: CloudConfig): string | undefined => {
  if (config.apiUrl === PROD_CONFIG.apiUrl) return PROD_WEB_ORIGIN || undefined
  return variable(env, 'PELMORIA_WEB_ORIGIN')?.match(/^https?:\/\/[^/]+$/)?.[0]
}
