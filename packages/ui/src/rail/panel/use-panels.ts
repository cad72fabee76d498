import type { DesktopShell, PanelRef } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

const NONE: PanelRef[] = []

/** The open panel windows of all conversations. */
export const usePanels = (shell: DesktopShell | undefined): PanelRef[] => {
  const [open, setOpen] = useState<PanelRef[]>()
  const panels = shell?.panels
  useEffect(() => {
    const stop = panels?.onChange(setOpen)
    panels?.list().then(
      (list) => setOpen((pushed) => pushed ?? list),
      () => {}, // the next change brings the list
    )
    return stop
  }, [panels])
  return open ?? NONE
}
