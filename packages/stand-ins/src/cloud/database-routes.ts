/*
 * Exposes the database functions and the table of PCs over HTTP. The function families are merged
 * into one object, and a call looks up its function there by name when the request arrives, so a
 * replaced entry takes effect from the next call. Both routes check the API key and the schema
 * before they ask for the account.
 */
import { Refusal, type Request, type Routes } from './http'
import { pairingFunctions } from './pairing-functions'
import { pcFunctions } from './pc-functions'
import { pcJobFunctions } from './pc-job-functions'
import { roomFunctions } from './rooms/room-functions'
import type { CloudState, Functions, PcRow } from './state'

const SCHEMA = 'next'

/** Functions that the application calls, but that do nothing in this stand-in. */
const idleFunctions = (): Functions => {
  const silent = ['push_self', 'network_link_put', 'network_link_drop']
  // The silent functions return undefined, which becomes a 204 reply.
  return { network_links: () => [], ...Object.fromEntries(silent.map((name) => [name, () => {}])) }
}

/** Add a new family of functions here. A later one replaces an earlier function with the same name. */
const FUNCTIONS: ((state: CloudState) => Functions)[] = [
  idleFunctions,
  pcFunctions,
  pairingFunctions,
  pcJobFunctions,
  roomFunctions,
]

export const createFunctions = (state: CloudState): Functions =>
  Object.assign({}, ...FUNCTIONS.map((family) => family(state)))

/** The REST interface of the database. */
export const databaseRoutes = ({ accounts, pcs, settings }: CloudState, functions: Functions): Routes => {
  // Function calls name their schema in `content-profile` and table reads in `accept-profile`, so
  // the caller passes the header to check.
  const caller = (request: Request, schemaHeader: string) => {
    if (!request.headers.apikey) throw new Refusal(401, { message: 'no_api_key' })
    if (request.headers[schemaHeader] !== SCHEMA) throw new Refusal(406, { message: 'unknown_schema' })
    return accounts.caller(request)
  }

  return {
    'POST /rest/v1/rpc/*': (request) => {
      const user = caller(request, 'content-profile')
      const name = request.path.slice(request.path.lastIndexOf('/') + 1)
      // The own-property test keeps a name such as "toString" from finding a method that the
      // object inherits.
      const run = Object.hasOwn(functions, name) && functions[name]
      if (!run) throw new Refusal(404, { code: 'PGRST202', message: 'unknown_function' })
      return run(request.body, user)
    },
    'GET /rest/v1/pcs': (request) => {
      const { userId } = caller(request, 'accept-profile')
      // For example, "id,name" gives objects with these two keys. An unknown column becomes
      // undefined, and JSON leaves it out.
      const columns = (request.query.get('select') ?? '').split(',') as (keyof PcRow)[]
      return pcs
        .filter((row) => row.user_id === userId)
        .map((row) => {
          // A PC that was never seen keeps null. Otherwise a shift of 60,000 ms turns 12:00:00
          // into 12:01:00, in a copy that leaves the stored row unchanged.
          const seenAt = row.last_seen_at && Date.parse(row.last_seen_at) + settings.clockShiftMs
          const shifted = { ...row, last_seen_at: seenAt && new Date(seenAt).toISOString() }
          return Object.fromEntries(columns.map((column) => [column, shifted[column]]))
        })
    },
  }
}
