import type { DesktopShell } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { IconButton, PowerIcon } from '../kit'
import { BOOT_COPY } from './texts'

type Props = { shell?: DesktopShell; className?: string }

/** Drawn only on a desktop without a tray icon, whose menu is the usual way to quit. */
export const QuitButton = ({ shell, className }: Props) => {
  const application = shell?.application
  const [hasTray, setHasTray] = useState(true)
  useEffect(() => {
    application?.hasTray().then(setHasTray, () => setHasTray(false))
    return application?.onTray(setHasTray)
  }, [application])

  if (hasTray) return null
  return (
    <IconButton label={BOOT_COPY.quit} className={className} onClick={() => application?.quit()}>
      <PowerIcon size={16} />
    </IconButton>
  )
}
