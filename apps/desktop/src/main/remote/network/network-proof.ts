import { text } from '@pelmoria/contract'
import type { NetworkPlaces } from '@pelmoria/engine'
import { runProcess } from '@pelmoria/engine/basics'
import { errorMessage } from '@pelmoria/relay'
import { bearer, bodyFields, type Fetch, jsonPost } from '../cloud/http'

const ENDPOINT_MS = 10_000

/**
 * Calls one operation of the team network's daemon. Each call has its own connection, since the daemon may restart in
 * between.
 */
export type AskDaemon = (op: string, fields?: object) => Promise<unknown>

interface NetworkProof {
  ok: boolean
  /** The last step that `attachNetworkProof` reached. */
  step: 'endpoint' | 'fetch' | 'response' | 'daemon' | 'attached'
  said: string
  got?: { endpoint: string; jws: string }
}

interface ProofOptions extends NetworkPlaces {
  proofUrl: string
  token: string
  ask: AskDaemon
  fetch?: Fetch
}

const readEndpoint = async ({ bin, home }: NetworkPlaces): Promise<string> => {
  const env = { ...process.env, PELMORIA_NETWORK_HOME: home }
  const { code, stdout, stderr } = await runProcess(bin, ['endpoint'], { timeout: ENDPOINT_MS, env })
  if (code !== 0) throw new Error(stderr.trim() || `the program ended with ${code ?? 'a signal'}`)
  const endpoint = stdout.trim()
  if (!/^[0-9a-f]{64}$/.test(endpoint)) throw new Error('not an endpoint id')
  return endpoint
}

/**
 * Gets a signed proof from the cloud that this PC's daemon belongs to the account, and passes it to the daemon. Never
 * rejects.
 */
export const attachNetworkProof = async (options: ProofOptions): Promise<NetworkProof> => {
  const { proofUrl, token, ask, fetch: send = fetch } = options
  let reached: Pick<NetworkProof, 'step' | 'got'> = { step: 'endpoint' }
  try {
    const endpoint = await readEndpoint(options)

    reached = { step: 'fetch' }
    const response = await send(proofUrl, jsonPost({ endpoint }, bearer(token)))
    const jws = text((await bodyFields(response)).proof)
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    if (!jws) return { ok: false, step: 'response', said: 'no proof in the answer' }

    reached = { step: 'daemon', got: { endpoint, jws } }
    const said = text(await ask('proof', { jws })) ?? ''
    return { ...reached, ok: true, step: 'attached', said }
  } catch (error) {
    return { ...reached, ok: false, said: errorMessage(error) }
  }
}
