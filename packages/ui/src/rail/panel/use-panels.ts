import type { DesktopShell, PanelRef } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

/** The open panel windows of all conversations. */
export const usePanels = (shell: DesktopShell | undefined): PanelRef[] => {
  const [open, setOpen] = useState<PanelRef[]>([])
  const panels = shell?.panels
  useEffect(() => {
    if (!panels) return
    let outdated = false
    const stop = panels.onChange((list) => {
      outdated = true
      setOpen(list)
    })
    panels.list().then(
      (list) => outdated || setOpen(list),
      () => {}, // the next change brings the list
    )
    return () => {
      outdated = true
      stop()
    }
  }, [panels])
  return open
}
