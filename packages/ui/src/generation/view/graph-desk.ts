import type { EngineClient, EngineEvent, FlowNode, FlowRun } from '@pelmoria/contract'
import { olderPc } from '../../client/older-pc'
import { PageStore, type Tone } from '../../kit'
import { keptState, keptWork, lastWork, unsavedEdits } from '../../unsaved'
import type { ImageList } from '../list/image-list'
import { IMG } from '../texts'
import { type App, type Draft, type ShownWork, shownWork, titleOf } from './shown-work'
import type { Quote } from './use-quote'

interface Note {
  tone: Tone
  text: string
  /** The approval card that the note mentions. */
  approvalId?: string
  /** The run that the note reports as still going on. */
  runId?: string
  /** Somebody else's version of the graph. A save may replace it while this warning is shown. */
  replaces?: number
}

/** Results that the person views, shares or puts into a document. */
export interface Chosen {
  files: readonly string[]
  /** The title of the graph that made the files. */
  title: string
}

interface DeskState {
  /** The graph that the person has chosen. */
  picked?: string
  draft?: Draft
  /** The id of the node in the inspector. */
  selected?: string
  /** The result that fills the window. It stays when another graph comes on screen. */
  viewed?: Chosen
  /** The pictures to share, while the person picks a team room for them. */
  sharing?: Chosen
  /** The result of the last action. */
  note?: Note
  busy: boolean
  /** Counts refused runs. After each, the price is requested again. */
  refusals: number
}

interface RunOptions {
  /** Nodes to run again although their results are cached. */
  force?: string[]
  /** The price that the pressed button showed. */
  quote?: Pick<Quote, 'version' | 'usd'>
}

/**
 * The state behind a conversation's graphs: which one is chosen, its unsaved copy, and the actions to save, run and
 * share.
 */
export class GraphDesk extends PageStore<DeskState> {
  private screenClosed = false
  private running: Promise<void> | undefined

  constructor(
    private readonly client: EngineClient,
    private readonly sessionKey: string,
    private readonly list: ImageList,
    readonly app: App,
  ) {
    super({ busy: false, refusals: 0 })
  }

  /** Loads the unsaved copy of the place, and shares changes with its other screens. Returns the cleanup. */
  open(place: string): () => void {
    const kept = keptState<Draft | undefined>(place, undefined)
    let shared: Draft | undefined
    /** Takes over what another screen has changed, or else passes on what this one has changed. */
    const share = () => {
      const { draft } = this.state
      const others = kept.get()
      if (others !== shared) {
        shared = others
        this.set({ draft: others })
      } else if (draft !== shared) {
        shared = draft
        kept.set(draft)
      }
    }
    share()
    const stops = [this.subscribe(share), keptWork.subscribe(share), keptWork.subscribeOthers(share)]
    this.screenClosed = false
    return () => {
      this.screenClosed = true
      // A running save may still change the unsaved copy, so share it with the other screens until the save has ended.
      const ended = Promise.resolve(this.running)
      lastWork.add(ended.then(() => stops.map((stop) => stop())))
    }
  }

  get shown(): ShownWork {
    return shownWork(this.app, this.list.state, this.state)
  }

  pick = (picked: string): void => this.set({ picked, selected: undefined, note: undefined })

  select = (selected: string | undefined): void => this.set({ selected })

  say = (text: string, tone: Tone = 'done'): void => this.set({ note: { tone, text } })

  fail = (error: unknown, oldPc?: string): void =>
    this.say(
      oldPc && olderPc(error) ? oldPc : error instanceof Error ? error.message : String(error),
      'failed',
    )

  edit = (nodeId: string, change: (node: FlowNode) => FlowNode): void => {
    const { name, graph, entry } = this.shown
    if (!name || !graph) return
    const nodes = graph.nodes.map((node) => (node.id === nodeId ? change(node) : node))
    const base = this.state.draft?.base ?? entry?.updatedAt ?? 0
    // Choose this graph explicitly. Otherwise a newer run of another graph would replace it on screen after the save.
    this.set({ picked: name, draft: { name, base, graph: { ...graph, nodes } } })
  }

  discard = (): void => this.set({ draft: undefined, note: undefined })

  save = (): Promise<void> =>
    this.act(async (warning) => {
      if ((await this.store(warning)) && !this.state.draft) this.say(IMG.saved)
    })

  /**
   * Saves unsaved changes, then runs the graph, on another PC if `on` names one. The engine refuses a version that the
   * person has not seen, and a higher price than that of `quote`.
   */
  run = (on: string | undefined, { force = [], quote }: RunOptions = {}): Promise<void> =>
    this.act(async (warning) => {
      const { name } = this.shown
      const isSaved = !this.state.draft
      if (!name || !(await this.store(warning))) return
      const version = this.shown.entry?.updatedAt
      const seen = isSaved && quote ? { version: quote.version, usd: quote.usd } : { version }
      try {
        const { approvalId } = await this.client.call('image.run', {
          ...{ sessionKey: this.sessionKey, name, ...seen },
          ...(force.length > 0 && { force }),
          ...(on && { on }),
        })
        if (approvalId) this.set({ note: { tone: 'waiting', text: IMG.asked, approvalId } })
      } catch (error) {
        this.list.reload()
        this.set({ refusals: this.state.refusals + 1 })
        throw error
      }
    })

  /** Removes a note about a card that has been answered, or about a run that has ended. */
  handleEvent = (event: EngineEvent): void => {
    const { approvalId, runId } = this.state.note ?? {}
    const isOver =
      (event.type === 'approval.decided' && event.approval.id === approvalId) ||
      (event.type === 'image.run' && event.run.id === runId && event.run.status !== 'running')
    if (isOver) this.set({ note: undefined })
  }

  /** Stops a run. Its end arrives as an event. */
  cancel = async ({ id: runId }: FlowRun): Promise<void> => {
    this.set({ note: undefined })
    try {
      await this.client.call('image.cancel', { sessionKey: this.sessionKey, runId })
    } catch (error) {
      const text = IMG.notStopped((error as Error).message)
      this.set({ note: { tone: 'failed', text, runId } })
    }
  }

  /** Adds the title of the graph on screen to its results. */
  withTitle = (...files: string[]): Chosen => ({ files, title: titleOf(this.shown, IMG.tab) })

  view = (file: string | undefined): void =>
    this.set({ viewed: file === undefined ? file : this.withTitle(file) })

  toDoc = async ({ files, title }: Chosen): Promise<void> => {
    this.set({ viewed: undefined })
    try {
      const { doc } = await this.client.call('image.toDoc', {
        sessionKey: this.sessionKey,
        files: [...files],
        title,
      })
      this.say(IMG.docPut(doc.replace(/\.md$/i, '')))
    } catch (error) {
      this.fail(error)
    }
  }

  /** Asks in which team room to share the results; undefined closes the question. */
  pickRoom = (sharing: Chosen | undefined): void => this.set({ viewed: undefined, sharing })

  shareInRoom = async (roomId: string, roomName: string): Promise<void> => {
    const { sharing } = this.state
    if (!sharing) return
    const { files, title } = sharing
    try {
      await this.client.call('image.share', { sessionKey: this.sessionKey, files: [...files], title, roomId })
      this.say(IMG.roomShared(roomName))
    } catch (error) {
      this.fail(error)
    }
    if (this.state.sharing === sharing) this.pickRoom(undefined)
  }

  /** Runs an action, unless another one is still running. The task gets the note that was shown before. */
  async act(task: (before?: Note) => Promise<void>): Promise<void> {
    const { busy, note } = this.state
    if (busy) return
    this.set({ busy: true, note: undefined })
    this.running = task(note).catch((error) => {
      this.fail(error)
      this.reportUnsaved()
    })
    await this.running
    this.running = undefined
    this.set({ busy: false })
  }

  /** Saves the unsaved copy, if there is one. Returns false if someone else has changed the file. */
  private async store(warning?: Note): Promise<boolean> {
    const sent = this.state.draft
    if (!sent) return true
    const { graph: entry, conflict } = await this.client.call('image.saveGraph', {
      sessionKey: this.sessionKey,
      ...sent,
      base: warning?.replaces ?? sent.base,
    })
    this.list.putGraph(entry)
    // Changes made during the save are not saved yet.
    const draft = this.state.draft
    if (conflict) {
      this.set({ note: { tone: 'waiting', text: IMG.conflict, replaces: entry.updatedAt } })
      this.reportUnsaved()
      return false
    }
    this.set({ draft: draft === sent ? undefined : draft && { ...draft, base: entry.updatedAt } })
    return true
  }

  /** Reports a failed save in the window if the graph's screen has closed meanwhile. */
  private reportUnsaved(): void {
    const { draft, note } = this.state
    if (this.screenClosed && draft && note) unsavedEdits.add(note.text, { name: draft.name, kept: true })
  }
}
