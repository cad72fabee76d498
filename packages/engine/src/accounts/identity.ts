import { type Fields, fields, text } from '@pelmoria/contract'
import type { LoginApi } from './login-api'
import { accountToken, readAccessToken } from './login-token'

/** The owner of a login. */
export interface LoginIdentity {
  email: string
  accountUuid: string
  /** The account record, as the Claude program stores it in its global configuration. */
  oauthAccount: Fields
}

const TIMEOUT_MS = 10_000

/** The fields of the Claude program's account record in their order, each with its place in the vendor's profile. */
const OAUTH_ACCOUNT: readonly [key: string, from: 'account' | 'organization', member: string][] = [
  ['accountUuid', 'account', 'uuid'],
  ['emailAddress', 'account', 'email'],
  ['organizationUuid', 'organization', 'uuid'],
  ['hasExtraUsageEnabled', 'organization', 'has_extra_usage_enabled'],
  ['billingType', 'organization', 'billing_type'],
  ['accountCreatedAt', 'account', 'created_at'],
  ['subscriptionCreatedAt', 'organization', 'subscription_created_at'],
  ['ccOnboardingFlags', 'organization', 'cc_onboarding_flags'],
  ['claudeCodeTrialEndsAt', 'organization', 'claude_code_trial_ends_at'],
  ['claudeCodeTrialDurationDays', 'organization', 'claude_code_trial_duration_days'],
  ['seatTier', 'organization', 'seat_tier'],
  ['displayName', 'account', 'display_name'],
  ['fullName', 'account', 'full_name'],
  ['organizationName', 'organization', 'name'],
  ['organizationType', 'organization', 'organization_type'],
  ['organizationRateLimitTier', 'organization', 'rate_limit_tier'],
]

const toOauthAccount = (profile: { account: Fields; organization: Fields }, now: number): Fields => ({
  ...Object.fromEntries(
    OAUTH_ACCOUNT.filter(([, from, member]) => member in profile[from]).map(([key, from, member]) => [
      key,
      profile[from][member],
    ]),
  ),
  profileFetchedAt: now,
})

/** Asks the vendor for the owner of the login in a credentials file. Returns null if that fails. */
export const tokenIdentity = async (file: string, api: LoginApi): Promise<LoginIdentity | null> => {
  const token = (await readAccessToken(file)) ?? (await accountToken(file))?.token
  if (!token) return null
  const response = await api.request(token, '/api/oauth/profile', { timeout: TIMEOUT_MS }).catch(() => null)
  const profile = fields(response?.ok ? await response.json().catch(() => null) : null)
  const account = fields(profile.account)
  const email = text(account.email)
  const accountUuid = text(account.uuid)
  if (!email || !accountUuid) return null
  const organization = fields(profile.organization)
  return { email, accountUuid, oauthAccount: toOauthAccount({ account, organization }, Date.now()) }
}
