import type { TaxState } from '@pelmoria/contract'
import { useState } from 'react'
import { useChange } from '../client/use-change'
import { TAX_UI } from './texts'

/** Runs one change at a time and hands its answer to the tab. `done` follows a success only. */
export const useLedgerChange = (onState: (state: TaxState) => void) => {
  const [error, setError] = useState<string | null>(null)
  const { change } = useChange(setError, ({ message }) => message || TAX_UI.saveFailed)
  return {
    error,
    change: (call: () => Promise<TaxState>, done?: () => void) =>
      change(async () => {
        onState(await call())
        done?.()
      }),
  }
}
