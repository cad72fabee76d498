import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import type { SignedIn } from './github-access'

/** Whose repositories can be listed: the login, then its organisations. Asked for anew with each new status. */
export const useOwners = (client: EngineClient, status: SignedIn): readonly string[] => {
  const [owners, setOwners] = useState<readonly string[]>([])
  useEffect(() => {
    let current = true
    client
      .call('github.owners', {})
      .catch(() => ({ owners: [status.login] }))
      .then(({ owners }) => current && setOwners(owners))
    return () => {
      current = false
    }
  }, [client, status])
  return owners
}
