import { dirname } from 'node:path'
import { fields, records } from '@pelmoria/contract'
import { failureText, type LoginApi } from './login-api'
import { accountToken, type LoginToken } from './login-token'

export interface UsageRead {
  /** The fuller of the two main limits, from 0 to 100; null when unknown. */
  pct: number | null
  /** Some limit is reached; null when unknown. */
  full: boolean | null
}

const UNKNOWN: UsageRead = { pct: null, full: null }
const TIMEOUT_MS = 10_000

const percent = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(100, Math.max(0, value)) : null

const windowPercent = (window: unknown): number | null => {
  const { utilization, used_percentage } = fields(window)
  return percent(typeof utilization === 'number' ? utilization : used_percentage)
}

/** Reads the vendor's answer about a login's limits. */
export const usageReadOf = (answer: unknown): UsageRead => {
  const { five_hour, seven_day, limits } = fields(answer)
  const known = (values: (number | null)[]) => values.filter((value) => value !== null)
  const main = known([windowPercent(five_hour), windowPercent(seven_day)])
  const all = [...main, ...known(records(limits).map((limit) => percent(limit.percent)))]
  return {
    pct: main.length > 0 ? Math.max(...main) : null,
    full: all.length > 0 ? all.includes(100) : null,
  }
}

interface UsageDeps {
  api: LoginApi
  now: number
  /** Renews the login that is stored in this folder. */
  refresh?(folder: string): Promise<void>
  log?(line: string): void
}

/** Reads how much of a login's allowance is used. An expired login is renewed, at most once. */
export const fetchUsage = async (file: string, { api, now, refresh, log }: UsageDeps): Promise<UsageRead> => {
  let login = await accountToken(file)
  let mayRenew = refresh !== undefined
  const renew = async () => {
    mayRenew = false
    await refresh?.(dirname(file)).catch((error) => log?.(`refresh failed: ${failureText(error, login)}`))
    login = await accountToken(file)
  }
  const ask = ({ token }: LoginToken) =>
    api.request(token, '/api/oauth/usage', {
      timeout: TIMEOUT_MS,
      headers: { 'User-Agent': 'claude-code/2.1.0' },
    })

  if (mayRenew && hasExpired(login, now)) await renew()
  if (!login) return UNKNOWN
  try {
    let response = await ask(login)
    if (response.status === 401 && mayRenew) {
      await renew()
      if (login) response = await ask(login)
    }
    if (response.ok) return usageReadOf(await response.json())
    log?.(`HTTP ${response.status}`)
  } catch (error) {
    log?.(failureText(error, login))
  }
  return UNKNOWN
}

const hasExpired = (login: LoginToken | null, now: number): boolean =>
  typeof login?.expiresAt === 'number' && login.expiresAt <= now
