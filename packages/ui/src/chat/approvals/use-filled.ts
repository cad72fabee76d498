import type { FilledFields } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import type { VaultFilled } from './card-props'

/** The fields of a requested secret that the browser has filled in so far. */
export const useFilled = (source: VaultFilled | undefined): FilledFields => {
  const [filled, setFilled] = useState<FilledFields>({ fields: [], from: {} })
  useEffect(() => {
    if (!source) return
    let latest = true
    const stop = source.on((now) => {
      latest = false
      setFilled(now)
    })
    source.get().then(
      (now) => latest && setFilled(now),
      () => {}, // The person can type every value.
    )
    return () => {
      latest = false
      stop()
    }
  }, [source])
  return filled
}
