import type { EngineClient, SetupStatus } from '@pelmoria/contract'
import { lazy, type ReactNode, Suspense, useEffect, useEffectEvent, useState } from 'react'
import { BOOT_COPY } from '../texts'
import { noteReady, wasReady } from './ready-before'

const SetupScreen = lazy(() => import('./setup-screen').then(({ SetupScreen }) => ({ default: SetupScreen })))

/** By then the person is at work, and a few programs that are asked for their version disturb nobody. */
const LATER_MS = 30_000
/**
 * An engine that says nothing for so long must not keep the person out. It gives programs that hang 20 seconds, then the
 * login as many, and what it answers after that still counts: a new PC could not be set up otherwise.
 */
const PATIENCE_MS = 45_000

type Props = { client: EngineClient; children: ReactNode }

/**
 * Stands before the application until this PC has what it needs. Where everything was there before, the application opens
 * at once, and what has gone missing since shows at the next start.
 */
export const SetupGate = ({ client, children }: Props) => {
  const [open, setOpen] = useState(wasReady)
  const [status, setStatus] = useState<SetupStatus | null>(null)

  const heard = (status: SetupStatus | null) => {
    if (status) noteReady(status.ready)
    // Neither must one that cannot tell.
    if (!status || status.ready) setOpen(true)
    else setStatus(status)
  }
  const ask = useEffectEvent(() => {
    client.call('setup.status', {}).then(heard, () => heard(null))
  })
  useEffect(() => {
    const timer = setTimeout(ask, wasReady() ? LATER_MS : 0)
    return () => clearTimeout(timer)
  }, [])

  const waiting = !open && status === null
  useEffect(() => {
    if (!waiting) return
    const timer = setTimeout(() => setOpen(true), PATIENCE_MS)
    return () => clearTimeout(timer)
  }, [waiting])

  if (open) return children
  const checking = <Checking />
  if (!status) return checking
  return (
    <Suspense fallback={checking}>
      <SetupScreen client={client} first={status} onStatus={heard} onSkip={() => setOpen(true)} />
    </Suspense>
  )
}

/** Seen only when the answer takes its time. */
const Checking = () => (
  <main className="grid h-dvh animate-[fade-in_var(--transition-duration-base)_var(--transition-duration-slow)_both] place-items-center text-muted-foreground">
    <p role="status">{BOOT_COPY.checking}</p>
  </main>
)
