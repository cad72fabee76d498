import type { DevTools, Session } from './devtools'

/**
 * Keeps chosen frames of a window on their first page, whatever the window's content policy allows. A sandboxed frame
 * runs in a process of its own, so its later requests appear only on a connection of its own.
 */
export class PinnedFrames {
  private readonly awaited = new Set<string>()
  private following: Promise<unknown> | undefined

  constructor(
    private readonly devtools: DevTools,
    private readonly window: Session,
  ) {}

  /** Await it before the frame gets its first page. */
  async pin(frameId: string): Promise<void> {
    this.awaited.add(frameId)
    this.following ??= this.follow()
    await this.following
  }

  private follow(): Promise<unknown> {
    this.window.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = this.devtools.session(sessionId)
      // Each call fails when the frame has gone again.
      if (this.awaited.delete(targetInfo.targetId)) {
        frame.on('Fetch.requestPaused', ({ requestId }) => {
          frame.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' }).catch(() => {})
        })
        frame.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }).catch(() => {})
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
