import type {
  EngineClient,
  EngineEvent,
  FlowRun,
  GraphEntry,
  ResultEntry,
  SpendView,
} from '@pelmoria/contract'
import { type FollowedState, followState, type StateSource } from '../../client/follow-state'
import { PageStore } from '../../kit'

export interface ImageState {
  graphs: readonly GraphEntry[]
  /** The newest first. */
  runs: readonly FlowRun[]
  results: readonly ResultEntry[]
  spend?: SpendView
  /** False while the last listing failed. */
  available: boolean
  /** Why the last listing failed. */
  error?: unknown
  loaded: boolean
}

/** Replaces the old version, or adds the item at the front. */
const upsert = <Item>(list: readonly Item[], item: Item, isOld: (other: Item) => boolean): Item[] => {
  const at = list.findIndex(isOld)
  return at < 0 ? [item, ...list] : list.with(at, item)
}

const withRun = (now: ImageState, run: FlowRun): ImageState => ({
  ...now,
  runs: upsert(now.runs, run, ({ id }) => id === run.id),
})

const EMPTY: ImageState = {
  graphs: [],
  runs: [],
  results: [],
  spend: undefined,
  available: true,
  error: undefined,
  loaded: false,
}

/** The graphs of one conversation with their runs and results, kept current while someone follows it. */
export class ImageList extends PageStore<ImageState> {
  private following: FollowedState<ImageState> | undefined

  /** Without a key the list stays empty. With `light` the results come without previews. */
  constructor(
    private readonly sessionKey: string | null,
    private readonly light = false,
  ) {
    super(EMPTY)
  }

  /** Loads the list and subscribes to changes. Returns the unsubscribe function. */
  watch(client: EngineClient): () => void {
    const { sessionKey, light } = this
    if (sessionKey === null) return () => {}
    const isOurs = (event: EngineEvent) => 'sessionKey' in event && event.sessionKey === sessionKey
    const source: StateSource<ImageState> = {
      known: this.state,
      ask: (known) =>
        client.call('image.list', { sessionKey, ...(light && { light }) }).then(
          (listed) => ({ ...EMPTY, ...listed, loaded: true }),
          (error) => ({ ...known, available: false, error, loaded: true }),
        ),
      apply: (now, event) => (event.type === 'image.run' && isOurs(event) ? withRun(now, event.run) : now),
      changes: (event) =>
        isOurs(event) &&
        (event.type === 'image.run'
          ? event.run.status !== 'running'
          : event.type === 'image.changed' || event.type === 'turn.ended'),
    }
    const { stop, ...following } = followState(client, source, (state) => this.set(state))
    this.following = following
    return () => {
      stop()
      if (this.following === following) this.following = undefined
    }
  }

  /** Resolves once the list is as new as this call. */
  reload = async (): Promise<void> => this.following?.reload()

  /**
   * Stores a graph that the engine has just returned. A running reload, whose answer may be older, does not drop it.
   */
  putGraph(entry: GraphEntry): void {
    const edit = (now: ImageState) => ({
      ...now,
      graphs: upsert(now.graphs, entry, ({ name }) => name === entry.name),
    })
    if (this.following) this.following.change(edit)
    else this.set(edit(this.state))
  }
}
