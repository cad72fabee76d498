import type { EngineEvent, PairingRequest } from '@pelmoria/contract'

const CONSENT_TIMEOUT_MS = 5 * 60_000
const MIN_WAIT_MS = 1000

/** Pairing requests that wait for the person's decision. */
export class ConsentDesk {
  readonly #waiting = new Map<string, { request: PairingRequest; end(allow: boolean): void }>()

  constructor(private readonly emit: (event: EngineEvent) => void) {}

  /** The requests that are still waiting, for a window that opens later. */
  get requests(): PairingRequest[] {
    return [...this.#waiting.values()].map(({ request }) => request)
  }

  /** Shows the request; resolves to the person's decision, or to false when the request expires. */
  ask(request: PairingRequest): Promise<boolean> {
    const { id, expiresAt } = request
    return new Promise((resolve) => {
      const waitMs = Math.max(MIN_WAIT_MS, Math.min(CONSENT_TIMEOUT_MS, expiresAt - Date.now()))
      const timer = setTimeout(() => this.answer(id, false), waitMs).unref()
      const end = (allow: boolean) => {
        this.#waiting.delete(id)
        clearTimeout(timer)
        this.emit({ type: 'remote.pairing.closed', id })
        resolve(allow)
      }
      this.#waiting.set(id, { request, end })
      this.emit({ type: 'remote.pairing', request })
    })
  }

  /** Returns false when no request with this id is waiting. */
  answer(id: string, allow: boolean): boolean {
    const waiting = this.#waiting.get(id)
    waiting?.end(allow)
    return waiting !== undefined
  }

  refuseAll(): void {
    for (const { end } of this.#waiting.values()) end(false)
  }
}
