/*
 * Lets an adapter call a provider as usual while the credits service makes and charges the call.
 * The returned `fetch` swaps the provider's address for a route of the service and the adapter's
 * headers for those of the account, then reads the whole answer, adds its charge to a running sum
 * and hands the same bytes back. `chargedUsd` reads that sum, so it is complete once the calls
 * have settled.
 */
import { randomUUID } from 'node:crypto'
import { fields, parseJson, text } from '@pelmoria/contract'
import type { CreditMeter } from '../flow/credit-meter'
import type { ModelFetch } from '../flow/model-adapter'
import { streamOf } from '../flow/stream-of'
import { readJson } from '../models/media-json'
import { PROVIDER_URLS } from '../models/provider-addresses'
import type { CreditsConfig } from './credits-config'
import { scrub } from './scrub'
import { CREDIT_COPY } from './texts'

export const creditHeaders = ({ apikey, client }: CreditsConfig, token: string): Record<string, string> => ({
  authorization: `Bearer ${token}`,
  ...(apikey && { apikey }),
  ...(client && { 'x-pelmoria-client': client }),
})

/** The key that an adapter gets when credits pay. It is never sent. */
export const CREDIT_KEY = 'cixcbzot-qmoaqxg'

/** The endpoints that credits can pay for. */
const ROUTES = new Map([
  [PROVIDER_URLS.openaiGenerations, 'openai/generations'],
  [PROVIDER_URLS.openaiEdits, 'openai/edits'],
  [PROVIDER_URLS.googleInteractions, 'google/interactions'],
])

/** Sends one model call through the credits service and adds up its charges. */
export const creditMeter = (config: CreditsConfig, fetch: ModelFetch): CreditMeter => {
  // Whole millionths of a dollar, so that sums stay exact: two charges of 13,829 make 0.027658
  // dollars.
  let chargedMicro = 0
  return {
    chargedUsd: () => chargedMicro / 1e6,
    async fetch(url, init = {}) {
      const route = ROUTES.get(url)
      if (!route) throw new Error(CREDIT_COPY.notProxied)
      const { signal } = init
      // A rejected token request reads as an unreachable service, an empty token as signed out, so
      // that check stays outside the wrapper.
      const token = await withReadableError(async () => config.accessToken(), signal)
      if (!token) throw new Error(CREDIT_COPY.signedOut)
      const contentType = new Headers(init.headers).get('content-type')
      const request: RequestInit = {
        ...init,
        redirect: 'manual',
        headers: {
          ...creditHeaders(config, token),
          'x-pelmoria-request': randomUUID(),
          ...(contentType && { 'content-type': contentType }),
        },
      }
      const answer = await withReadableError(() => fetch(`${config.url}/v1/image/${route}`, request), signal)
      if (!answer.ok) throw new Error(scrub(await refusal(answer), token))
      // A body can be read once, yet both the meter and the adapter need it, so its pieces are
      // kept in memory.
      const body = await withReadableError(() => piecesOf(answer), signal)
      const made = await readJson(body).catch(() => undefined) // the adapter reports the invalid answer
      const { chargedMicro: charged } = fields(fields(made).pelmoria)
      // A missing, fractional or negative charge adds nothing, and the adapter still gets its
      // answer.
      if (Number.isSafeInteger(charged) && Number(charged) >= 0) chargedMicro += Number(charged)
      return new Response(streamOf(body), { status: answer.status })
    },
  }
}

/** Replaces the error "fetch failed" by a message that the person understands. */
const withReadableError = async <T>(work: () => Promise<T>, signal?: AbortSignal | null): Promise<T> => {
  try {
    return await work()
  } catch (cause) {
    // After a cancel the original error passes through, so callers can still tell it from a lost
    // line.
    throw signal?.aborted ? cause : new Error(CREDIT_COPY.unreachable, { cause })
  }
}

const piecesOf = async ({ body }: Response): Promise<Uint8Array[]> => {
  const pieces: Uint8Array[] = []
  for await (const piece of body ?? []) pieces.push(piece)
  return pieces
}

const refusal = async (answer: Response): Promise<string> => {
  const { error } = fields(parseJson(await answer.text().catch(() => '')))
  if (answer.status === 401) return CREDIT_COPY.signedOut
  if (answer.status === 404) return CREDIT_COPY.unavailable
  return text(fields(error).message) ?? `${CREDIT_COPY.unreachable} (HTTP ${answer.status})`
}
