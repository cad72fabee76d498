/*
 * Asks the credits service for the balance and up to 30 entries and turns whatever comes back into
 * one `CreditBalance`. Having no config or token ends it before any request. The request and the
 * reading of its answer share one `try`, so a timeout, a lost line or an invalid answer becomes a
 * result with an error text. Amounts arrive in millionths and leave in dollars.
 */
import { type CreditBalance, type CreditEntry, fields, finite, records, text } from '@pelmoria/contract'
import type { ModelFetch } from '../flow/model-adapter'
import { creditHeaders } from './credit-meter'
import type { CreditsConfig } from './credits-config'
import { MARGIN_PERCENT } from './payment'
import { CREDIT_COPY } from './texts'

const ENTRIES_MAX = 30
const ANSWER_MS = 20_000
/**
 * Typed as unknown so that `includes` takes an unchecked value; `satisfies` still checks the
 * spelling of the kinds.
 */
const KINDS: readonly unknown[] = ['topup', 'charge', 'refund', 'adjustment'] satisfies CreditEntry['kind'][]

/** Reads the person's credits. Never rejects: errors are part of the result. */
export const readCredits = async (
  config: CreditsConfig | undefined,
  fetch: ModelFetch,
): Promise<CreditBalance> => {
  const balance = (found: Partial<CreditBalance>): CreditBalance => ({
    available: true,
    signedIn: true,
    balanceUsd: null,
    marginPercent: MARGIN_PERCENT,
    entries: [],
    ...found,
  })
  if (!config) return balance({ available: false, signedIn: false })
  const token = await tokenOf(config)
  if (!token) return balance({ signedIn: false })
  try {
    const answer = await fetch(`${config.url}/v1/image/credits`, {
      method: 'POST',
      headers: { ...creditHeaders(config, token), 'content-type': 'application/json' },
      redirect: 'manual',
      signal: AbortSignal.timeout(ANSWER_MS),
      body: '{}',
    })
    // The body of an error is not used; cancelling it frees the connection. This has to come
    // before the returns below.
    if (!answer.ok) await answer.body?.cancel()
    if (answer.status === 404) return balance({ available: false })
    if (!answer.ok) return balance({ signedIn: answer.status !== 401, error: CREDIT_COPY.unreachable })
    const { balanceMicro, entries } = fields(await answer.json())
    // An unusable balance becomes null, not 0, so that it does not look like an empty account.
    const micro = finite(balanceMicro)
    return balance({
      balanceUsd: micro === undefined ? null : micro / 1e6,
      entries: records(entries).flatMap(entryOf).slice(0, ENTRIES_MAX),
    })
  } catch {
    return balance({ error: CREDIT_COPY.unreachable })
  }
}

const tokenOf = async (config: CreditsConfig) => {
  try {
    return await config.accessToken()
  } catch {
    return null // treat it as signed out
  }
}

/**
 * Gives a list of one entry or none, so that `flatMap` drops those with an unknown kind or amount.
 */
const entryOf = ({ kind, amountMicro, at, model }: Record<string, unknown>): CreditEntry[] => {
  const micro = finite(amountMicro)
  if (!isKind(kind) || micro === undefined) return []
  return [{ kind, usd: micro / 1e6, at: text(at) ?? '', model: text(model) ?? null }]
}

const isKind = (kind: unknown): kind is CreditEntry['kind'] => KINDS.includes(kind)
