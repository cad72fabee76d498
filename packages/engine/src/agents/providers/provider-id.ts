import { PROVIDER_IDS, type ProviderId } from '@pelmoria/contract'
import { PROVIDER_COPY } from './texts'

/** Validates the name of an AI, which comes from pages and phones. */
export function checkProviderId(id: unknown): asserts id is ProviderId {
  if (!PROVIDER_IDS.includes(id as ProviderId)) throw new Error(PROVIDER_COPY.unknownAi)
}
