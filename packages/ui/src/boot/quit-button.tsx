import type { DesktopShell } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { Confirm, IconButton, PowerIcon, type Question } from '../kit'
import { BOOT_COPY } from './texts'

type Props = { shell?: DesktopShell; className?: string }

/** Drawn only on a desktop without a tray icon, whose menu is the usual way to quit. */
export const QuitButton = ({ shell, className }: Props) => {
  const application = shell?.application
  const [hasTray, setHasTray] = useState(true)
  const [question, setQuestion] = useState<Question>()
  useEffect(() => {
    application?.hasTray().then(setHasTray, () => setHasTray(false))
    return application?.onTray(setHasTray)
  }, [application])

  if (!application || hasTray) return null
  const quit = async () => {
    if (!(await application.isWorking().catch(() => false))) return application.quit()
    const run = () => application.quit()
    setQuestion({ text: BOOT_COPY.quitAsk, detail: BOOT_COPY.quitCuts, answer: BOOT_COPY.quit, run })
  }
  return (
    <>
      <IconButton label={BOOT_COPY.quit} className={className} onClick={quit}>
        <PowerIcon size={16} />
      </IconButton>
      {question && <Confirm question={question} onClose={() => setQuestion(undefined)} />}
    </>
  )
}
