// A stand-in for the cloud and its relay, all in memory. It also documents the protocol of the real services.
import { closeServer, listen } from '../listen'
import { apiRoutes } from './api-routes'
import { authRoutes } from './auth-routes'
import { creditRoutes } from './credit-routes'
import { createFunctions, databaseRoutes } from './database-routes'
import type { Routes } from './http'
import { startRelay } from './relay'
import { startRooms } from './rooms'
import { roomRoutes } from './rooms/room-routes'
import { type CloudSettings, defaultSettings } from './settings'
import { type CloudState, createState, type Functions } from './state'

export { INVALID_GITHUB_TOKEN } from './api-routes'
export { standInBrowser } from './browser'
export type { Request as CloudRequest } from './http'
export { ROOM_LINES } from './rooms/ai-functions'
export type { CloudSettings } from './settings'

const PUBLISHABLE_KEY = 'stand-in-key'

/** Add a new family of routes here. A later one replaces an earlier route with the same path. */
const ROUTES: ((state: CloudState, functions: Functions) => Routes)[] = [
  authRoutes,
  apiRoutes,
  databaseRoutes,
  roomRoutes,
  creditRoutes,
]

export const startCloud = async (settings: Partial<CloudSettings> = {}) => {
  const state = createState({ ...defaultSettings(), ...settings })
  const functions = createFunctions(state)
  const api = state.traffic.serve(Object.assign({}, ...ROUTES.map((family) => family(state, functions))))
  const url = await listen(api)
  const { server: relayServer, ...relay } = await startRelay(state)
  const services = await startRooms(state, functions)

  return {
    ...state,
    url,
    /** The database functions. Tests may call or replace them. */
    functions,
    relay,
    rooms: services.rooms,
    /** The application's cloud configuration. */
    config: {
      apiUrl: url,
      supabaseUrl: url,
      publishableKey: PUBLISHABLE_KEY,
      relayOrigin: relay.origin,
      githubClientId: '',
      ...services.config,
    },
    /** Environment variables that make the application use this cloud. */
    env: {
      PELMORIA_API_URL: url,
      PELMORIA_SUPABASE_URL: url,
      PELMORIA_SUPABASE_KEY: PUBLISHABLE_KEY,
      PELMORIA_RELAY_ORIGIN: relay.origin,
      ...services.env,
    },
    async close(): Promise<void> {
      relay.drop()
      services.shutDown()
      await Promise.all([api, relayServer, ...services.servers].map(closeServer))
    },
  }
}

export type StandInCloud = Awaited<ReturnType<typeof startCloud>>
