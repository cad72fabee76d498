import type { DesktopShell, UpdateStatus } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

/** The updater's status. Undefined without a shell, and until the first status arrives. */
export const useUpdateStatus = (shell: DesktopShell | undefined): UpdateStatus | undefined => {
  const [status, setStatus] = useState<UpdateStatus>()
  const updates = shell?.updates
  useEffect(() => {
    const stop = updates?.onStatus(setStatus)
    updates?.status().then(
      (answer) => setStatus((pushed) => pushed ?? answer),
      () => {}, // the application is still starting, and will push its first status
    )
    return stop
  }, [updates])
  return status
}
