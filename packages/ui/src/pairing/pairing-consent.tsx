import type { EngineClient, PairingRequest } from '@pelmoria/contract'
import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Button, Dialog, isByKey } from '../kit'
import { CheckNumber } from './check-number'
import { PAIRING_COPY } from './texts'

/** So long a person who is typing as the question comes may go on without having seen it. */
const TYPING_MS = 1000

const without = (queue: PairingRequest[], id: string) => queue.filter((request) => request.id !== id)

/** Asks the person whether a device may pair with this PC, one request at a time. */
export const PairingConsent = ({ client }: { client: EngineClient }) => {
  const [queue, setQueue] = useState<PairingRequest[]>([])
  useEffect(() => {
    const add = (request: PairingRequest) => setQueue((now) => [...without(now, request.id), request])
    const stop = client.onEvent((event) => {
      if (event.type === 'remote.pairing') add(event.request)
      if (event.type === 'remote.pairing.closed') setQueue((now) => without(now, event.id))
    })
    // The notice of a request may be what brought the person here.
    client.call('remote.status', {}).then(
      ({ pairings = [] }) => pairings.forEach(add),
      () => {}, // those to come are still heard of
    )
    return stop
  }, [client])

  const [request] = queue
  const cameAt = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request comes at its own time
  useLayoutEffect(() => {
    cameAt.current = performance.now()
  }, [request?.id])
  if (!request) return null
  const press = (event: MouseEvent) => {
    if (isByKey(event) && performance.now() < cameAt.current + TYPING_MS) event.stopPropagation()
  }
  const answer = (allow: boolean) => {
    setQueue((now) => without(now, request.id))
    // Without an answer the engine refuses the request when its time is up.
    client.call('remote.answerPairing', { id: request.id, allow }).catch(() => {})
  }
  // Outside this PC's screen, which is hidden while another PC's is shown. Each new dialog focuses its first button.
  return createPortal(
    <Dialog key={request.id} label={PAIRING_COPY.title(request.label)}>
      <h2 id="pairing-title" className="text-lg font-semibold wrap-anywhere">
        {PAIRING_COPY.title(request.label)}
      </h2>
      <CheckNumber caption={PAIRING_COPY.code} code={request.code} />
      <p className="text-sm text-muted-foreground">{PAIRING_COPY.hint}</p>
      <div onClickCapture={press} className="mt-5 flex justify-end gap-2">
        <Button size="lg" onClick={() => answer(false)}>
          {PAIRING_COPY.deny}
        </Button>
        <Button variant="primary" size="lg" onClick={() => answer(true)}>
          {PAIRING_COPY.allow}
        </Button>
      </div>
    </Dialog>,
    document.body,
  )
}
