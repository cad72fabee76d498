import type { FrameHandle } from '../../web-views'
import type { DevTools, Session } from '../devtools'
import { evaluate } from './evaluate'
import { guardSite } from './site-guard'
import type { Surface } from './surface'

/** A script context of one document. */
interface World {
  session: Session
  frameId: string
  /** Null for the context of the document's own scripts. */
  name: string | null
  origin: string
}

/** The frames of one page and their script contexts. A frame of another site has its own connection. */
export class PageFrames {
  /**
   * The script contexts by the browser's unique id. The plain numbers are unique only within one process, and could
   * name a context of another site.
   */
  private readonly worlds = new Map<string, World>()
  /** Each frame's parent, in the order in which the frames were attached. */
  private readonly parents = new Map<string, string>()

  constructor(
    private readonly devtools: DevTools,
    private readonly top: Pick<Surface, 'id' | 'session' | 'focus' | 'ownWindow' | 'opensWindow'>,
    private readonly onStep: (step: 'back' | 'forward') => void,
  ) {}

  async attach(session = this.top.session, popup = false): Promise<void> {
    session.on('Runtime.executionContextCreated', ({ context: { uniqueId, name, origin, auxData } }) => {
      const { frameId, isDefault } = auxData as { frameId: string; isDefault: boolean }
      this.worlds.set(uniqueId, { session, frameId, name: isDefault ? null : name, origin })
    })
    session.on('Runtime.executionContextDestroyed', (gone) =>
      this.worlds.delete(gone.executionContextUniqueId),
    )
    session.on('Runtime.executionContextsCleared', () => this.removeWorldsOf(session))
    session.on('Page.frameAttached', ({ frameId, parentFrameId }) => this.parents.set(frameId, parentFrameId))
    session.on(
      'Page.frameDetached',
      ({ frameId, reason }) => reason === 'remove' && this.parents.delete(frameId),
    )
    session.on('Page.windowOpen', (window) => {
      // Opening a window pauses the page's process until this call. A refused window cannot make the call over its own
      // connection.
      session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
      this.top.opensWindow?.(window)
    })
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = this.devtools.session(sessionId)
      session.on(
        'Target.detachedFromTarget',
        (gone) => gone.sessionId === sessionId && this.removeWorldsOf(frame),
      )
      // Both calls fail if the frame has been removed.
      if (targetInfo.type === 'iframe') this.attach(frame).catch(() => {})
      frame.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    })
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
      guardSite(session, {
        embedded: !this.top.ownWindow,
        popup,
        onUnfocusedClick: () => this.top.focus().catch(() => {}), // the view is gone
        onStep: this.onStep,
      }),
      session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
    ])
  }

  has(frameId: string): boolean {
    return frameId === this.top.id || this.parents.has(frameId)
  }

  /** Null for an opaque origin, which the browser reports as "://". */
  originOf(frameId: string): string | null {
    const origin = this.findWorld(frameId, null)?.[1].origin
    return origin && origin !== '://' ? origin : null
  }

  /** The id of this isolated context in the frame's current document. Creates the context if it does not exist. */
  async worldOf(name: string, frame: Pick<Surface, 'id' | 'session'> = this.top): Promise<string> {
    const { id: frameId, session } = frame
    if (!this.findWorld(frameId, name))
      await session.send('Page.createIsolatedWorld', { frameId, worldName: name })
    const [uniqueId] = this.findWorld(frameId, name) ?? []
    if (!uniqueId) throw new Error('the page has gone')
    return uniqueId
  }

  /** Evaluates an expression in all documents that have this isolated context. */
  evaluateInAll<T>(name: string, code: string): Promise<T[]> {
    const worlds = [...this.worlds].filter(([, world]) => world.name === name)
    return Promise.all(
      worlds.map(([uniqueContextId, { session }]) => evaluate<T>(session, code, { uniqueContextId })),
    )
  }

  framesBelow(parent = this.top.id): FrameHandle[] {
    return [...this.parents]
      .filter(([, itsParent]) => itsParent === parent)
      .flatMap(([frameId]) => [...this.handleOf(frameId), ...this.framesBelow(frameId)])
  }

  /** Called when the page is gone, since its frames raise no events then. */
  clear(): void {
    this.worlds.clear()
  }

  /** The frame's handle in a list, which is empty if the frame has no document at the moment. */
  private handleOf(frameId: string): FrameHandle[] {
    const found = this.findWorld(frameId, null)
    if (!found) return []
    const [document, { session }] = found
    const { worlds } = this
    return [
      {
        origin: this.originOf(frameId) ?? 'null',
        get detached() {
          return !worlds.has(document)
        },
        run: async (code, { world } = {}) => {
          const uniqueContextId = world ? await this.worldOf(world, { id: frameId, session }) : document
          // `worldOf` may have created the context in the frame's next document.
          if (!worlds.has(document)) throw new Error('the frame has gone')
          return evaluate(session, code, { uniqueContextId })
        },
      },
    ]
  }

  private findWorld(frameId: string, name: string | null): [string, World] | undefined {
    return [...this.worlds].findLast(([, world]) => world.frameId === frameId && world.name === name)
  }

  private removeWorldsOf(session: Session): void {
    for (const [id, world] of this.worlds) if (world.session === session) this.worlds.delete(id)
  }
}
