import type { FrameHandle } from '../../web-views'
import type { DevTools, Session } from '../devtools'
import { evaluate } from './evaluate'
import { guardSite } from './site-guard'
import type { Surface } from './surface'

/** A script world of one document. */
interface World {
  session: Session
  frameId: string
  /** Null for the document's own world. */
  name: string | null
  origin: string
}

/** The frames of one page and their script worlds. A frame of another site has a connection of its own. */
export class PageFrames {
  /** By the browser's unique id: its plain numbers begin anew in each process, and could name another site's world. */
  private readonly worlds = new Map<string, World>()
  /** In the order in which the frames came. */
  private readonly parents = new Map<string, string>()

  constructor(
    private readonly devtools: DevTools,
    private readonly top: Pick<Surface, 'id' | 'session' | 'focus' | 'ownWindow' | 'opensWindow'>,
    private readonly onStep: (step: 'back' | 'forward') => void,
  ) {}

  async follow(session = this.top.session, popup = false): Promise<void> {
    session.on('Runtime.executionContextCreated', ({ context: { uniqueId, name, origin, auxData } }) => {
      const { frameId, isDefault } = auxData as { frameId: string; isDefault: boolean }
      this.worlds.set(uniqueId, { session, frameId, name: isDefault ? null : name, origin })
    })
    session.on('Runtime.executionContextDestroyed', (gone) =>
      this.worlds.delete(gone.executionContextUniqueId),
    )
    session.on('Runtime.executionContextsCleared', () => this.forget(session))
    session.on('Page.frameAttached', ({ frameId, parentFrameId }) => this.parents.set(frameId, parentFrameId))
    session.on(
      'Page.frameDetached',
      ({ frameId, reason }) => reason === 'remove' && this.parents.delete(frameId),
    )
    session.on('Page.windowOpen', (window) => {
      // Its process stands still for the new page until it is told to go on, and a refused page cannot be told.
      session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
      this.top.opensWindow?.(window)
    })
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = this.devtools.session(sessionId)
      session.on('Target.detachedFromTarget', (gone) => gone.sessionId === sessionId && this.forget(frame))
      // Both fail when the frame has gone again.
      if (targetInfo.type === 'iframe') this.follow(frame).catch(() => {})
      frame.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    })
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
      guardSite(session, {
        embedded: !this.top.ownWindow,
        popup,
        onUnfocusedClick: () => this.top.focus().catch(() => {}), // the view has gone
        onStep: this.onStep,
      }),
      session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
    ])
  }

  has(frameId: string): boolean {
    return frameId === this.top.id || this.parents.has(frameId)
  }

  originOf(frameId: string): string | null {
    const origin = this.find(frameId, null)?.[1].origin
    return origin && origin !== '://' ? origin : null
  }

  /** The id of a separate world of a frame's present document, made when it is not there. */
  async worldOf(name: string, frame: Pick<Surface, 'id' | 'session'> = this.top): Promise<string> {
    const { id: frameId, session } = frame
    if (!this.find(frameId, name))
      await session.send('Page.createIsolatedWorld', { frameId, worldName: name })
    const [uniqueId] = this.find(frameId, name) ?? []
    if (!uniqueId) throw new Error('the page has gone')
    return uniqueId
  }

  /** The values of an expression in all documents that have this separate world. */
  inEach<T>(name: string, code: string): Promise<T[]> {
    const worlds = [...this.worlds].filter(([, world]) => world.name === name)
    return Promise.all(
      worlds.map(([uniqueContextId, { session }]) => evaluate<T>(session, code, { uniqueContextId })),
    )
  }

  below(parent = this.top.id): FrameHandle[] {
    return [...this.parents]
      .filter(([, itsParent]) => itsParent === parent)
      .flatMap(([frameId]) => [...this.handleOf(frameId), ...this.below(frameId)])
  }

  /** The page has gone without a word about its frames. */
  clear(): void {
    this.worlds.clear()
  }

  private handleOf(frameId: string): FrameHandle[] {
    const found = this.find(frameId, null)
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
          // The new world may be that of the frame's next document.
          if (!worlds.has(document)) throw new Error('the frame has gone')
          return evaluate(session, code, { uniqueContextId })
        },
      },
    ]
  }

  private find(frameId: string, name: string | null): [string, World] | undefined {
    return [...this.worlds].findLast(([, world]) => world.frameId === frameId && world.name === name)
  }

  private forget(session: Session): void {
    for (const [id, world] of this.worlds) if (world.session === session) this.worlds.delete(id)
  }
}
