import type { TaxState } from '@pelmoria/contract'
import { useState } from 'react'
import { TAX_UI } from './texts'

/**
 * Runs changes and hands their answers to the tab. A second press on the same `subject` (a form or a line) is ignored
 * until the first is answered; other subjects do not wait, since another PC answers slowly. `done` follows a success.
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
