import type { EngineEvent, PairingRequest } from '@pelmoria/contract'

const CONSENT_TIMEOUT_MS = 5 * 60_000
const MIN_WAIT_MS = 1000

/** The pairing requests that wait for the person's yes or no. */
export class ConsentDesk {
  readonly #waiting = new Map<string, { request: PairingRequest; end(allow: boolean): void }>()

  constructor(private readonly emit: (event: EngineEvent) => void) {}

  /** For a window that opens while they wait. */
  get requests(): PairingRequest[] {
    return [...this.#waiting.values()].map(({ request }) => request)
  }

  /** Shows the request. Without an answer in time, it is a no. */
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

  /** False when no request of that id waits. */
  answer(id: string, allow: boolean): boolean {
    const waiting = this.#waiting.get(id)
    waiting?.end(allow)
    return waiting !== undefined
  }

  refuseAll(): void {
    for (const { end } of this.#waiting.values()) end(false)
  }
}
