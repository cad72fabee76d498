import { randomUUID } from 'node:crypto'
import { fields, text } from '@pelmoria/contract'
import { failureText, type LoginApi } from './login-api'
import { accountToken } from './login-token'
import { pickResetGrant, type ResetGrant, resetStatusOf } from './reset-grants'

/**
 * The result of an attempt to lift a login's weekly limit. `resetsLeft` is the number that the vendor reports
 * afterwards, `left` our own count of the resets that remain in all grants.
 */
export type ClaimOutcome =
  | { kind: 'used'; grantId: string; resetsLeft: number | null; left: number }
  | { kind: 'refused'; grantId: string; result: string; reason: string | null }
  | { kind: 'skipped'; why: string }
  | { kind: 'failed'; why: string }

export interface ClaimDeps {
  api: LoginApi
  now: number
  /**
   * The end of the week in which a claim was last tried. That week gets no second attempt, unless the vendor refused
   * the first.
   */
  triedFor: number | null
  /** Called right before the vendor is asked to lift the weekly limit, with the time at which the week ends. */
  claiming?(weeklyResetsAt: number): void
}

const TIMEOUT_MS = 25_000
const PROGRAM = 'cedar_ember'
const HEADERS = { 'User-Agent': 'claude-cli/2.1.329 (external, cli)', 'x-app': 'cli' }

/** Lifts a login's weekly limit with a reset that the vendor has granted, if `pickResetGrant` finds one worth using. */
export const useResetCoupon = async (file: string, deps: ClaimDeps): Promise<ClaimOutcome> => {
  const login = await accountToken(file)
  if (!login) return { kind: 'failed', why: 'no token' }
  try {
    return await claim(login.token, deps)
  } catch (error) {
    return { kind: 'failed', why: failureText(error, login) }
  }
}

const claim = async (token: string, { api, now, triedFor, claiming }: ClaimDeps): Promise<ClaimOutcome> => {
  const get = async (path: string, query = ''): Promise<unknown> => {
    const response = await api.request(token, path + query, { timeout: TIMEOUT_MS, headers: HEADERS })
    if (!response.ok) throw new Error(`${path} HTTP ${response.status}`)
    return response.json()
  }

  const status = resetStatusOf(await get('/api/oauth/usage', `?${PROGRAM}=1&skip_spend=1`))
  if (!status) return { kind: 'skipped', why: 'no status' }
  const choice = pickResetGrant(status, now)
  if ('skip' in choice) {
    const reason = choice.skip === 'ineligible' ? `: ${status.ineligibleReason ?? '?'}` : ''
    return { kind: 'skipped', why: choice.skip + reason }
  }
  if (triedFor !== null && triedFor > now) return { kind: 'skipped', why: 'tried_this_week' }

  // Check the ids of the organisation and the grant, since they become part of the request.
  const organization = text(fields(fields(await get('/api/oauth/profile')).organization).uuid) ?? ''
  if (!/^[0-9a-f-]{36}$/.test(organization)) throw new Error('no organization')
  const { grant, weeklyResetsAt } = choice
  if (!/^[a-z0-9_-]{1,40}$/.test(grant.id)) throw new Error('malformed grant id')

  claiming?.(weeklyResetsAt)
  const response = await api.request(token, `/api/organizations/${organization}/reset_rate_limits`, {
    timeout: TIMEOUT_MS,
    headers: HEADERS,
    body: { program: PROGRAM, grant_id: grant.id, request_id: randomUUID() },
  })
  return outcomeOf(response, grant, status.grants)
}

const outcomeOf = async (
  response: Response,
  { id: grantId }: ResetGrant,
  grants: ResetGrant[],
): Promise<ClaimOutcome> => {
  if (response.status === 429) return { kind: 'refused', grantId, result: 'rate_limited', reason: null }
  if (!response.ok) throw new Error(`claim HTTP ${response.status}`)
  const answer = fields(await response.json())
  const result = text(answer.result)
  if (!result) throw new Error('unreadable claim answer')
  if (result !== 'reset') return { kind: 'refused', grantId, result, reason: text(answer.reason) ?? null }
  const totalResets = grants.reduce((sum, { resetsLeft }) => sum + Math.max(0, resetsLeft), 0)
  const resetsLeft = typeof answer.resets_left === 'number' ? answer.resets_left : null
  return { kind: 'used', grantId, resetsLeft, left: Math.max(0, totalResets - 1) }
}
