import type { Emulators } from '@pelmoria/engine'
import { isAllowedOrigin } from '@pelmoria/relay/basics'
import production from './production.json'

export interface CloudConfig {
  /** Origin of the sign-in function, the other functions, the REST interface and the change stream. */
  apiUrl: string
  /** The SQL service's own host; only its authorize page is used. */
  supabaseUrl: string
  publishableKey: string
  relayOrigin: string
  /** Empty switches the GitHub team link off. */
  githubClientId: string
  /** The object storage that keeps the files of team rooms. Empty switches them off. */
  roomStorageOrigin: string
  roomEmulators?: Emulators
}

const { webOrigin: PROD_WEB_ORIGIN, ...built } = production

/** Build settings. They are empty until a publisher fills in production.json. */
export const PROD_CONFIG: CloudConfig = built

const variable = (env: NodeJS.ProcessEnv, name: string) => env[name]?.trim() || undefined

export const originVariable = (env: NodeJS.ProcessEnv, name: string): string | undefined => {
  const value = variable(env, name)
  return value && isAllowedOrigin(value) ? value : undefined
}

/** "host:port" of the sign-in service, the document store and the realtime database, with commas between them. */
const emulatorsOf = (value = ''): Emulators | undefined => {
  const [auth, store, database] = value.split(',')
  // They are spoken to without TLS, so only this PC is allowed.
  const isLocal = (address?: string): address is string => isAllowedOrigin(`http://${address}`)
  return isLocal(auth) && isLocal(store) && isLocal(database) ? { auth, store, database } : undefined
}

/** Only a development build reads the environment. */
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

export const namesCloud = ({ apiUrl, publishableKey, relayOrigin }: CloudConfig): boolean =>
  URL.canParse(apiUrl) && publishableKey !== '' && relayOrigin !== ''

/** The cloud's web app, through which a sign-in is handed to the browser. */
export const desktopWebOrigin = (env: NodeJS.ProcessEnv, config: CloudConfig): string | undefined => {
  if (config.apiUrl === PROD_CONFIG.apiUrl) return PROD_WEB_ORIGIN || undefined
  return variable(env, 'PELMORIA_WEB_ORIGIN')?.match(/^https?:\/\/[^/]+$/)?.[0]
}
