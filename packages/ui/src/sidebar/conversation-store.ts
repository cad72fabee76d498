import {
  ALWAYS_SHOWN,
  type EngineClient,
  type EngineEvent,
  isArchived,
  isBusy,
  type LeftOut,
  needsMe,
  type SessionView,
} from '@pelmoria/contract'
import { withoutOverlap } from '../client/without-overlap'
import { PageStore } from '../kit'

/** What is known of a project's conversations. */
export interface KnownList {
  sessions: readonly SessionView[]
  /**
   * How many of the project's conversations `sessions` leaves out. Undefined when there are none, and until the engine
   * has answered.
   */
  rest?: LeftOut
}

/** By the id of the project. */
export type Conversations = ReadonlyMap<string, KnownList>

interface State {
  lists: Conversations
  /** How many rows the person wants to see, for projects where that is not the default. */
  limits: ReadonlyMap<string, number>
}

type OnScreen = { key: string; projectId: string }

/**
 * The conversations of all projects, kept current by events. For an open project the engine sends only those that its
 * list shows. When a change may bring others into the list, it is loaded again.
 */
export class ConversationStore extends PageStore<State> {
  private readonly openProjects = new Set<string>()
  /** The open projects of which all conversations are loaded. */
  private readonly fullyLoaded = new Set<string>()
  private onScreen: OnScreen | undefined
  /** The number of events about conversations so far, and the number of the latest event of each conversation. */
  private eventCount = 0
  private readonly latestEvent = new Map<string, number>()
  private load = async (_projectId: string): Promise<void> => {}

  constructor() {
    super({ lists: new Map(), limits: new Map() })
  }

  /**
   * A new client means that the connection was lost and events were missed, so the open projects are loaded again.
   * Returns the unsubscribe function.
   */
  connect(client: EngineClient): () => void {
    this.load = withoutOverlap((projectId) => this.fetchList(client, projectId))
    const unsubscribe = client.onEvent((event) => this.onEvent(event))
    for (const projectId of this.openProjects) this.refresh(projectId)
    return unsubscribe
  }

  openProject(projectId: string): Promise<void> {
    this.openProjects.add(projectId)
    return this.load(projectId)
  }

  closeProject(projectId: string): void {
    this.openProjects.delete(projectId)
  }

  /** Loads the project's list again, since the engine also lists all threads of the conversation on screen. */
  setOnScreen(onScreen: OnScreen | undefined): void {
    this.onScreen = onScreen
    if (onScreen) this.refresh(onScreen.projectId)
  }

  setLimit(projectId: string, limit: number): void {
    this.set({ limits: new Map(this.state.limits).set(projectId, limit) })
    this.refresh(projectId)
  }

  /** Loads a list again if conversations may be missing in it. A failure keeps the old list. */
  private refresh(projectId: string): void {
    if (this.openProjects.has(projectId) && !this.fullyLoaded.has(projectId))
      this.load(projectId).catch(() => {})
  }

  private async fetchList(client: EngineClient, projectId: string): Promise<void> {
    const eventsBefore = this.eventCount
    this.fullyLoaded.delete(projectId)
    const { onScreen, state } = this
    const { sessions, rest } = await client.call('session.list', {
      projectId,
      limit: state.limits.get(projectId) ?? ALWAYS_SHOWN,
      ...(onScreen?.projectId === projectId && { current: onScreen.key }),
    })
    const changedMeanwhile = ({ key }: SessionView) => (this.latestEvent.get(key) ?? 0) > eventsBefore
    const changed = this.sessions(projectId).filter(changedMeanwhile)
    this.setList(projectId, {
      sessions: [...changed, ...sessions.filter((one) => !changedMeanwhile(one))],
      rest,
    })
    if (!rest) this.fullyLoaded.add(projectId)
    // A conversation that is known only from an event may also be counted in `rest`, so load the list again.
    else if (changed.some(({ key }) => !sessions.some((one) => one.key === key))) this.refresh(projectId)
  }

  private onEvent(event: EngineEvent): void {
    if (event.type === 'session.removed') this.remove(event.key)
    if (event.type === 'session.changed' && event.session.projectId !== null) {
      this.upsert(event.session, event.session.projectId)
    }
  }

  private upsert(session: SessionView, projectId: string): void {
    const { key } = session
    this.latestEvent.set(key, ++this.eventCount)
    const sessions = this.sessions(projectId)
    const before = sessions.find((one) => one.key === key)
    const others = sessions.filter((one) => one !== before)
    this.setList(projectId, { ...this.state.lists.get(projectId), sessions: [session, ...others] })
    if (!before || placeOf(before) !== placeOf(session)) this.refresh(projectId)
  }

  private remove(key: string): void {
    this.latestEvent.set(key, ++this.eventCount)
    const isRemoved = (session: SessionView) => session.key === key
    const known = [...this.state.lists].find(([, { sessions }]) => sessions.some(isRemoved))
    if (known) {
      const [projectId, list] = known
      this.setList(projectId, { ...list, sessions: list.sessions.filter((one) => !isRemoved(one)) })
    }
    // A conversation that is in no list may be counted in the `rest` of any open project.
    for (const projectId of known ? [known[0]] : this.openProjects) this.refresh(projectId)
  }

  private sessions(projectId: string): readonly SessionView[] {
    return this.state.lists.get(projectId)?.sessions ?? []
  }

  private setList(projectId: string, list: KnownList): void {
    this.set({ lists: new Map(this.state.lists).set(projectId, list) })
  }
}

/** The properties that decide which conversations the list shows. A new `updatedAt` only changes the order. */
const placeOf = (session: SessionView): string => {
  const { handoff, threadOf } = session
  const successor = handoff?.state === 'done' ? handoff.to : undefined
  return String([
    needsMe(session),
    isBusy(session),
    isArchived(session),
    successor,
    threadOf?.key,
    threadOf?.state,
  ])
}
