import type { Protocol } from 'devtools-protocol'
import type { DevTools, Session } from './devtools'

export type PausedRequest = Protocol.Fetch.RequestPausedEvent

interface Interception {
  /** Which requests are paused until `answer` has answered them. */
  urlPattern: string
  answer(frame: Session, request: PausedRequest): Promise<unknown>
}

/**
 * Intercepts the requests with which a window's frames reload or leave their page. A sandboxed frame runs in its own
 * process, so its later requests arrive only on a connection of its own.
 */
export class FrameRequests {
  private readonly interceptions = new Map<string, Interception>()
  private attached: Promise<unknown> | undefined

  constructor(
    private readonly devtools: DevTools,
    private readonly window: Session,
  ) {}

  /** Await this before the frame gets its first page. */
  async intercept(frameId: string, interception: Interception): Promise<void> {
    this.interceptions.set(frameId, interception)
    this.attached ??= this.attach()
    await this.attached
  }

  private attach(): Promise<unknown> {
    this.window.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = this.devtools.session(sessionId)
      const interception = this.interceptions.get(targetInfo.targetId)
      // Each call below fails if the frame has been removed, which does no harm.
      if (interception) {
        this.interceptions.delete(targetInfo.targetId)
        const { urlPattern, answer } = interception
        frame.on('Fetch.requestPaused', (request) => answer(frame, request).catch(() => {}))
        frame.send('Fetch.enable', { patterns: [{ urlPattern, resourceType: 'Document' }] }).catch(() => {})
      }
      frame.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    })
    return this.window.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }],
    })
  }
}
