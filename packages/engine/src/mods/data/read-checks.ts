import path from 'node:path'
import { CHECK_STATUS, fields, type ModData, records } from '@pelmoria/contract'
import { cut, entryStatus, readJson } from '../../core'
import { isOneOf } from '../manifest'

const MAX_BYTES = 64 * 1024
const MAX_RESULTS = 20

/** The latest results of the project's checks, which the plug-in stored for an agent session. */
export const readChecks = (dir: string, agentSessionId: string | null): Required<ModData>['checks'] => {
  if (!agentSessionId) return null
  const file = path.join(dir, `${agentSessionId.replace(/[^\w-]/g, '_').slice(0, 80)}.json`)
  const status = entryStatus(file)
  if (!status?.isFile() || status.size > MAX_BYTES) return null
  const { at, results } = fields(readJson(file))
  if (typeof at !== 'number' || !Array.isArray(results)) return null
  return {
    at,
    results: records(results.slice(0, MAX_RESULTS)).flatMap(({ name, status, summary }) =>
      typeof name === 'string' && isOneOf(CHECK_STATUS, status)
        ? { name: cut(name, 80), status, summary: typeof summary === 'string' ? cut(summary, 500) : '' }
        : [],
    ),
  }
}
