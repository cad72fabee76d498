import type { PcRow, RelayConnectionState } from '@pelmoria/contract'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { App } from '../app/app'
import { Button, classes, LockIcon, MonitorIcon, useTimeout } from '../kit'
import { type OtherPcsApi, otherPcClient } from './api'
import { ConnectionSettings } from './connection-settings'
import { statusLineText } from './status'
import { PCS } from './texts'

const LONG_GAP_MS = 30_000

type Props = Pick<ComponentProps<typeof App>, 'away' | 'rooms'> & {
  api: OtherPcsApi
  row: PcRow
  state?: RelayConnectionState
  picker: ReactNode
  /** Returns to this PC. */
  onBack: () => void
  onRepair: () => void
  onUnpair: () => void
}

/** The screen of another PC: the same application, connected to that PC's engine. */
export const OtherPc = ({ api, row, state, picker, away, rooms, onBack, onRepair, onUnpair }: Props) => {
  const client = useClient(api, row.id, state)
  const waits = !state || ['connecting', 'handshaking', 'reconnecting'].includes(state)
  const status = useLongGap(waits) ? PCS.longGap : statusLineText(state, row.name)

  if (state === 'needs-approval' || state === 'host-key-mismatch') {
    const canAsk = state === 'needs-approval'
    return (
      <main className="mx-auto flex h-dvh max-w-105 flex-col items-center justify-center gap-2 p-6 text-center">
        <MonitorIcon size={32} className="mb-2 text-muted-foreground" />
        <h1 className={classes('text-lg font-semibold', !canAsk && 'text-danger')}>{status}</h1>
        {canAsk && <p className="text-sm text-muted-foreground">{PCS.needsApprovalHint}</p>}
        <div className="mt-4 flex gap-2">
          {canAsk && (
            <Button variant="primary" size="lg" onClick={onRepair}>
              {PCS.askAgain}
            </Button>
          )}
          <Button variant="outline" size="lg" onClick={onBack}>
            {PCS.backHome}
          </Button>
        </div>
      </main>
    )
  }

  return (
    <App
      client={client}
      away={away}
      rooms={rooms}
      remote={{
        pcName: row.name,
        stale: state !== 'connected',
        statusLine: <StatusLine connected={state === 'connected'}>{status}</StatusLine>,
        pcPicker: picker,
        settings: (onLeave) => (
          <ConnectionSettings pcName={row.name} onLeave={onLeave} onBack={onBack} onUnpair={onUnpair} />
        ),
      }}
    />
  )
}

/**
 * True when the connection has been missing for longer than a train tunnel or a restart would explain. The network may
 * block it.
 */
const useLongGap = (waits: boolean): boolean => {
  const [isLong, setLong] = useState(false)
  if (isLong && !waits) setLong(false)
  useTimeout(() => setLong(true), LONG_GAP_MS, waits)
  return isLong
}

const StatusLine = ({ connected, children }: { connected: boolean; children: string }) => (
  <p
    role="status"
    className={classes(
      'flex items-center justify-center gap-1.5 text-xs',
      connected ? 'text-foreground' : 'text-muted-foreground',
    )}
  >
    {connected && <LockIcon size={12} className="shrink-0 text-success" />}
    <span className="truncate">{children}</span>
  </p>
)

/**
 * Events are lost while the connection is down. After a reconnect this returns a copy of the client, which makes all
 * screens reload their state.
 */
const useClient = (api: OtherPcsApi, pcId: string, state: Props['state']) => {
  const [{ client, dropped }, set] = useState(() => ({ client: otherPcClient(api, pcId), dropped: false }))
  if (!dropped && (state === 'reconnecting' || state === 'host-offline')) set({ client, dropped: true })
  if (dropped && state === 'connected') set({ client: { ...client }, dropped: false })
  return client
}
