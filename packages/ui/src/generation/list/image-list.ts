import type {
  EngineClient,
  EngineEvent,
  FlowRun,
  GraphEntry,
  ResultEntry,
  SpendView,
} from '@pelmoria/contract'
import { PageStore } from '../../kit'

export interface ImageState {
  graphs: readonly GraphEntry[]
  /** The newest first. */
  runs: readonly FlowRun[]
  results: readonly ResultEntry[]
  spend?: SpendView
  /** False while the last listing failed. */
  available: boolean
  /** Why it failed. */
  error?: unknown
  loaded: boolean
}

type Listed = Pick<ImageState, 'graphs' | 'runs'>
type News = (list: Listed) => Listed

/** In the place of the old version, or in front of the others. */
const put = <Item>(list: readonly Item[], item: Item, isOld: (other: Item) => boolean): Item[] => {
  const at = list.findIndex(isOld)
  return at < 0 ? [item, ...list] : list.with(at, item)
}

const EMPTY: ImageState = { graphs: [], runs: [], results: [], available: true, loaded: false }

/** The graphs of one conversation with their runs and results, kept current while someone follows it. */
export class ImageList extends PageStore<ImageState> {
  private readonly call: EngineClient['call']
  private readonly sessionKey: string | null
  private readonly light: boolean
  private asking: Promise<void> = Promise.resolve()
  /** A question that is still to be sent. */
  private next: Promise<void> | undefined
  /** What has been learnt since the question that has no answer yet. The answer may be older. */
  private news: News[] | undefined

  /** Without a key it stays empty. With `light` the results come without previews. */
  constructor({ call }: EngineClient, sessionKey: string | null, light = false) {
    super(EMPTY)
    this.call = call
    this.sessionKey = sessionKey
    this.light = light
  }

  /** Loads the list and listens for changes, until the function that it gives is called. */
  follow({ onEvent }: EngineClient): () => void {
    this.reload()
    return onEvent((event) => this.hear(event))
  }

  /** Ends once the list is as new as this call. One question at a time: an answer may hold many pictures. */
  reload = (): Promise<void> => {
    this.next ??= this.asking.then(() => {
      this.next = undefined
      this.asking = this.ask()
      return this.asking
    })
    return this.next
  }

  /** Takes a graph as the engine has just given it. */
  putGraph(entry: GraphEntry): void {
    this.learn(({ graphs, runs }) => ({
      graphs: put(graphs, entry, ({ name }) => name === entry.name),
      runs,
    }))
  }

  private hear(event: EngineEvent): void {
    if (!('sessionKey' in event) || event.sessionKey !== this.sessionKey) return
    if (event.type === 'image.run') {
      const { run } = event
      this.learn(({ graphs, runs }) => ({ graphs, runs: put(runs, run, ({ id }) => id === run.id) }))
      if (run.status === 'running') return
    } else if (event.type !== 'image.changed' && event.type !== 'turn.ended') return
    this.reload()
  }

  private learn(news: News): void {
    this.news?.push(news)
    this.set(news(this.state))
  }

  private async ask(): Promise<void> {
    const { sessionKey, light } = this
    if (sessionKey === null) return
    const since: News[] = []
    this.news = since
    try {
      const { graphs, runs, results, spend } = await this.call('image.list', {
        sessionKey,
        ...(light && { light }),
      })
      const listed = since.reduce<Listed>((list, news) => news(list), { graphs, runs })
      this.set({ ...listed, results, spend, available: true, error: undefined, loaded: true })
    } catch (error) {
      this.set({ available: false, error, loaded: true })
    }
    this.news = undefined
  }
}
