import type { TaxState } from '@pelmoria/contract'
import { useState } from 'react'
import { TAX_UI } from './texts'

/**
 * Runs changes and passes their results to `onState`. While a change to a `subject` (a form or a line) is running,
 * further ones to the same subject are ignored. Changes to other subjects run at the same time, since a call to another
 * PC can take long. `done` is called on success.
 */
export const useLedgerChange = (onState: (state: TaxState) => void) => {
  const [error, setError] = useState<string | null>(null)
  const [running] = useState(() => new Set<string>())
  const change = async (subject: string, call: () => Promise<TaxState>, done?: () => void) => {
    if (running.has(subject)) return
    running.add(subject)
    try {
      onState(await call())
      setError(null)
      done?.()
    } catch (error) {
      setError((error as Error).message || TAX_UI.saveFailed)
    }
    running.delete(subject)
  }
  return { error, change }
}
