import type { EngineClient, MethodResult } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { useWindowEvent } from '../../kit'
import type { ShownWork } from './shown-work'

export interface Quote extends MethodResult<'image.estimate'> {
  /** The version of the graph's file. */
  version: number
  /** The remaining credits, if the run uses any and the balance is known. */
  balanceUsd?: number | null
}

/** The price of a run of the saved graph. Undefined while it is unknown. */
export const useQuote = (
  client: EngineClient,
  sessionKey: string,
  { entry, runs: [newest] }: ShownWork,
  on: string | undefined,
  /** The number of runs that were refused, for instance because the price had risen. */
  refusals: number,
): Quote | undefined => {
  const [known, setKnown] = useState<{ name: string; quote: Quote }>()
  const name = entry?.graph ? entry.name : undefined
  // The price can change with the file, and with each run, whose results are cached.
  const version = entry?.updatedAt ?? 0
  const change = `${version} ${newest?.id} ${newest?.status} ${refusals}`

  // Ask again when this window gets the focus: the person may have added a missing key in another one.
  const [focusCount, setFocusCount] = useState(0)
  const lacksKeys = known !== undefined && known.quote.missingKeys.length > 0
  useWindowEvent('focus', () => lacksKeys && setFocusCount((n) => n + 1))

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change may have its price
  useEffect(() => {
    if (name === undefined) return
    let outdated = false
    const ask = async () => {
      const estimate = await client.call('image.estimate', { sessionKey, name, ...(on && { on }) })
      const quote = { ...estimate, version }
      // Keep the last balance until the new one has loaded.
      if (!outdated) setKnown((last) => ({ name, quote: { ...quote, balanceUsd: last?.quote.balanceUsd } }))
      if (!quote.creditUsd) return
      const credits = await client.call('image.credits', {}).catch(() => undefined)
      if (!outdated) setKnown({ name, quote: { ...quote, balanceUsd: credits?.balanceUsd } })
    }
    ask().catch(() => outdated || setKnown(undefined))
    return () => {
      outdated = true
    }
  }, [client, sessionKey, name, change, on, focusCount])

  return known?.name === name ? known?.quote : undefined
}
