import { authFunctionUrl, supabaseAuthorizeUrl } from '../cloud/addresses'
import type { CloudConfig } from '../cloud/config'
import { CALLBACK_PATH } from './loopback'

const GOOGLE_AUTHORIZE = 'https://accounts.google.com/o/oauth2/v2/auth'

const parseUrl = (address: string | null) => (address && URL.canParse(address) ? new URL(address) : undefined)

const withoutQuery = ({ origin, pathname }: URL) => origin + pathname

const functionCallback = (apiUrl: string) => `${authFunctionUrl({ apiUrl })}/v1/desktop/auth/callback`

/** Whether this is the SQL service's page that leads to Google, and returns to this PC or to our sign-in function. */
const isServicePage = (url: URL, config: CloudConfig): boolean => {
  if (!URL.canParse(config.supabaseUrl) || withoutQuery(url) !== supabaseAuthorizeUrl(config)) return false
  const query = url.searchParams
  const back = parseUrl(query.get('redirect_to'))
  if (query.get('provider') !== 'google' || !query.get('code_challenge') || !back) return false
  const toLoopback =
    back.protocol === 'http:' && back.hostname === '127.0.0.1' && back.pathname === CALLBACK_PATH
  return toLoopback || withoutQuery(back) === functionCallback(url.origin)
}

/** Whether this is Google's own sign-in page, and returns to our sign-in function. */
const isGooglePage = (url: URL, { apiUrl }: CloudConfig): boolean => {
  const query = url.searchParams
  return (
    withoutQuery(url) === GOOGLE_AUTHORIZE &&
    query.get('redirect_uri') === functionCallback(apiUrl) &&
    query.get('response_type') === 'code' &&
    query.get('code_challenge_method') === 'S256' &&
    ['code_challenge', 'state', 'client_id'].every((name) => query.get(name))
  )
}

/**
 * The sign-in page's address, without parameters that suggest an account. Null if it is not a sign-in page of the SQL
 * service or of Google.
 */
export const desktopSignInPage = (address: string, config: CloudConfig): string | null => {
  const url = parseUrl(address)
  if (!url || !(isServicePage(url, config) || isGooglePage(url, config))) return null
  url.searchParams.delete('login_hint')
  url.searchParams.delete('prompt')
  return url.href
}

/**
 * Whether the address is the cloud's own page for a Google sign-in. `DesktopAuth` uses this if it gets no `signInPage`
 * check.
 */
export const isOwnAuthorizePage = (address: string, authUrl: string): boolean =>
  address.startsWith(`${new URL(authUrl).origin}/auth/v1/authorize?`) &&
  parseUrl(address)?.searchParams.get('provider') === 'google'
