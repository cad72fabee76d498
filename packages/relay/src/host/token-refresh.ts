import { errorMessage } from '../error-message'
import type { RelayToken } from '../wire'

const LEAD_MS = 60_000
const MIN_WAIT_MS = 5000
/** A failure is handled like a token that expires this soon, so the next request follows in 5 to 10 seconds. */
const RETRY_AS_IF_EXPIRING_IN_MS = 75_000
/** `setTimeout` fires at once for a longer delay. */
const MAX_WAIT_MS = 2 ** 31 - 1

export interface TokenRefreshDeps {
  relayToken(): Promise<RelayToken>
  log?: ((line: string) => void) | undefined
  now?: (() => number) | undefined
}

/** Requests a new relay token a minute before each one expires; returns a function that stops this. */
export const keepTokenFresh = (
  deps: TokenRefreshDeps,
  first: RelayToken,
  onToken: (relayJwt: string) => void,
): (() => void) => {
  let timer: NodeJS.Timeout | undefined
  let cancelled = false

  const scheduleRefresh = (expiresAt: number): void => {
    if (cancelled) return
    const scheduledAt = (deps.now ?? Date.now)()
    const refresh = async () => {
      try {
        const token = await deps.relayToken()
        if (!cancelled) onToken(token.relayToken)
        scheduleRefresh(token.expiresAt)
      } catch (error) {
        deps.log?.(`relay token refresh failed: ${errorMessage(error)}`)
        scheduleRefresh(scheduledAt + RETRY_AS_IF_EXPIRING_IN_MS)
      }
    }
    timer = setTimeout(
      refresh,
      Math.min(MAX_WAIT_MS, Math.max(MIN_WAIT_MS, expiresAt - scheduledAt - LEAD_MS)),
    ).unref()
  }

  scheduleRefresh(first.expiresAt)
  return () => {
    cancelled = true
    clearTimeout(timer)
  }
}
