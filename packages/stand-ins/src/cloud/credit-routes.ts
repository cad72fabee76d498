/*
 * Puts a paid proxy in front of the image providers. Each image request passes the account check,
 * then the charge, and then goes to the provider under the cloud's own key. The balance and its
 * entries live in the shared credits object, which is read anew for each request, so changes made
 * by a test apply at once.
 */
import { createImageProviders } from '../image-providers'
import { Refusal, type Request, type Routes } from './http'
import type { CloudState } from './state'

const PROXY = '/functions/v1/next-image-proxy/v1/image'
const PROVIDERS: Record<string, string> = {
  'openai/generations': 'https://api.openai.com/v1/images/generations',
  'openai/edits': 'https://api.openai.com/v1/images/edits',
  'google/interactions': 'https://generativelanguage.googleapis.com/v1beta/interactions',
}

export const creditRoutes = ({ accounts, credits }: CloudState): Routes => {
  const providers = createImageProviders({ record: false }) // the cloud records the requests itself
  const charged = new Set<unknown>()

  const charge = ({ headers, body }: Request) => {
    const id = headers['x-pelmoria-request']
    // A request id is charged once. A retry with the same id returns here, before the balance
    // check, so it goes through even when the balance is now too low.
    if (charged.has(id)) return
    const { chargeMicro } = credits
    // A balance equal to the price is enough: 13,829 minus a charge of 13,829 leaves 0. The id is
    // recorded after this check, so a refused request can be charged on a later try.
    if (credits.balanceMicro < chargeMicro)
      throw new Refusal(402, { error: { message: '크레딧이 모자라요' } })
    charged.add(id)
    credits.balanceMicro -= chargeMicro
    const model = typeof body.model === 'string' ? body.model : null
    const entry = { kind: 'charge' as const, amountMicro: -chargeMicro, at: new Date().toISOString(), model }
    // Adds at the front, which keeps the newest entry first.
    credits.entries.unshift(entry)
  }
  const forward = (address: string) => async (request: Request) => {
    accounts.caller(request)
    charge(request)
    const answer = await providers.fetch(address, {
      method: 'POST',
      headers: {
        authorization: 'Bearer key-of-the-cloud',
        'content-type': String(request.headers['content-type']),
      },
      body: new Uint8Array(request.bytes),
    })
    const made = (await answer.json()) as object
    if (!answer.ok) throw new Refusal(answer.status, { ...made })
    return { ...made, ...(credits.tellsCharge && { pelmoria: { chargedMicro: credits.chargeMicro } }) }
  }

  return {
    ...Object.fromEntries(
      Object.entries(PROVIDERS).map(([route, address]) => [`POST ${PROXY}/${route}`, forward(address)]),
    ),
    [`POST ${PROXY}/credits`]: (request) => {
      accounts.caller(request)
      return { balanceMicro: credits.balanceMicro, entries: credits.entries }
    },
  }
}
