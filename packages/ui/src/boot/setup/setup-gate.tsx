import type { DesktopShell, EngineClient, SetupStatus } from '@pelmoria/contract'
import { lazy, type ReactNode, Suspense, useEffect, useEffectEvent, useState } from 'react'
import { endFirstScreen } from '../../first-screen'
import { LoadingState } from '../../kit'
import { QuitButton } from '../quit-button'
import { BOOT_COPY } from '../texts'

const SetupScreen = lazy(() => import('./setup-screen').then(({ SetupScreen }) => ({ default: SetupScreen })))

/**
 * After this time without an answer from the engine, the application opens anyway. A valid answer can take 40 seconds:
 * 20 for programs that hang, then 20 for the login. With a shorter limit such a PC would skip the setup.
 */
const PATIENCE_MS = 45_000

/**
 * The "checking" line appears only after this time. Most answers come sooner, and then the application is the first
 * thing that is drawn.
 */
const QUICK_MS = 200

type Props = { client: EngineClient; shell?: DesktopShell; children: ReactNode }

/**
 * Checks at every start whether this PC has what the application needs. Until it has, shows the setup screen instead.
 */
export const SetupGate = ({ client, shell, children }: Props) => {
  const [open, setOpen] = useState(false)
  const [status, setStatus] = useState<SetupStatus | null>(null)
  const [slow, setSlow] = useState(false)

  const onAnswer = (status: SetupStatus | null) => {
    // A failed call opens the application too.
    if (!status || status.ready) setOpen(true)
    else setStatus(status)
  }
  const ask = useEffectEvent(() => {
    client.call('setup.status', {}).then(onAnswer, () => onAnswer(null))
  })
  useEffect(() => ask(), [])

  const waiting = !open && status === null
  useEffect(() => {
    if (!waiting) return endFirstScreen(open)
    const timers = [setTimeout(() => setSlow(true), QUICK_MS), setTimeout(() => setOpen(true), PATIENCE_MS)]
    return () => timers.forEach(clearTimeout)
  }, [waiting, open])

  if (open) return children
  const checking = <Checking />
  if (!status) return slow && checking
  return (
    <Suspense fallback={checking}>
      <SetupScreen client={client} first={status} onStatus={onAnswer} onSkip={() => setOpen(true)} />
      <QuitButton shell={shell} className="fixed bottom-4 left-4" />
    </Suspense>
  )
}

/** Takes neither room nor clicks, so that the person can use the field of the first screen meanwhile. */
const Checking = () => (
  <main className="pointer-events-none fixed inset-0 flex">
    <LoadingState>{BOOT_COPY.checking}</LoadingState>
  </main>
)
