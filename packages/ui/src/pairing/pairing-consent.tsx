import type { EngineClient, PairingRequest } from '@pelmoria/contract'
import { type MouseEvent, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useFollowedState } from '../client/use-followed-state'
import { Button, Dialog, isByKey } from '../kit'
import { CheckNumber } from './check-number'
import { PAIRING_COPY } from './texts'

/** A person who is typing when the question appears may not have seen it. Presses by key are ignored for this long. */
const TYPING_MS = 1000

const without = (queue: PairingRequest[], id: string) => queue.filter((request) => request.id !== id)

/** Asks the person whether a device may pair with this PC, one request at a time. */
export const PairingConsent = ({ client }: { client: EngineClient }) => {
  const [queue, { change }] = useFollowedState<PairingRequest[]>(client, 'pairings', {
    known: [],
    // Loads open requests too: the person may have come here through the notice of one.
    ask: async () => (await client.call('remote.status', {})).pairings ?? [],
    apply: (now, event) => {
      if (event.type === 'remote.pairing') return [...without(now, event.request.id), event.request]
      return event.type === 'remote.pairing.closed' ? without(now, event.id) : now
    },
  })

  const [request] = queue
  const appearedAt = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request comes at its own time
  useLayoutEffect(() => {
    appearedAt.current = performance.now()
  }, [request?.id])
  if (!request) return null
  const ignoreEarlyKeys = (event: MouseEvent) => {
    if (isByKey() && performance.now() < appearedAt.current + TYPING_MS) event.stopPropagation()
  }
  const answer = (allow: boolean) => {
    change((now) => without(now, request.id))
    // If the answer is lost, the engine refuses the request after its time limit.
    client.call('remote.answerPairing', { id: request.id, allow }).catch(() => {})
  }
  // Rendered outside this PC's screen, which is hidden while another PC's is shown. The `key` makes a new dialog for
  // each request, which then focuses its first button.
  return createPortal(
    <Dialog key={request.id} label={PAIRING_COPY.title(request.label)}>
      <h2 id="pairing-title" className="text-lg font-semibold wrap-anywhere">
        {PAIRING_COPY.title(request.label)}
      </h2>
      <CheckNumber caption={PAIRING_COPY.code} code={request.code} />
      <p className="text-sm text-muted-foreground">{PAIRING_COPY.hint}</p>
      <div onClickCapture={ignoreEarlyKeys} className="mt-5 flex justify-end gap-2">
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
