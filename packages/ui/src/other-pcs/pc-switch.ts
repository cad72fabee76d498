import {
  type EngineClient,
  isOn,
  type OtherPcsEvent,
  type OtherPcsList,
  type PairStart,
  type PcRow,
  type RelayConnectionState,
} from '@pelmoria/contract'
import { PageStore } from '../kit'
import type { OtherPcsApi } from './api'
import { type PickerEntry, pairEndText } from './status'
import { PCS } from './texts'

export const REFRESH_MS = 30_000

export type PairSheet = { pc: PcRow } & (
  | { phase: 'asking' }
  | { phase: 'waiting'; code: string }
  | { phase: 'result'; text: string }
)

export interface PcsState {
  /** Undefined before the first answer and while signed out. */
  list?: OtherPcsList
  /** The id of the PC on screen; undefined for this PC. */
  shown?: string
  /** The PCs that were opened. Their screens stay mounted. */
  openedIds: readonly string[]
  states: Readonly<Record<string, RelayConnectionState | undefined>>
  sheet?: PairSheet
  /** A message below the picker's entries. */
  note?: string
}

const NOTHING: PcsState = {
  list: undefined,
  shown: undefined,
  openedIds: [],
  states: {},
  sheet: undefined,
  note: undefined,
}

/** This PC, then the account's others. Empty unless there are both. */
export const entriesOf = (list: OtherPcsList | undefined): PickerEntry[] => {
  const self = list?.pcs.find(({ id }) => id === list.selfId)
  const others = list?.pcs.filter((pc) => pc !== self) ?? []
  if (!self || others.length === 0) return []
  return [{ pc: self, paired: true, self: true }, ...others.map((pc) => ({ pc, paired: pc.paired }))]
}

/** Decides which PC the window shows, and pairs this PC with new ones. */
export class PcSwitch extends PageStore<PcsState> {
  /** The number of the latest request for the list, and of the latest answer that was applied. */
  #asked = 0
  #applied = 0

  constructor(private readonly api: OtherPcsApi) {
    super(NOTHING)
  }

  /** Keeps the list of PCs current. Returns the cleanup. */
  start(local: Pick<EngineClient, 'onEvent'>): () => void {
    void this.#load()
    const timer = setInterval(() => this.#load(), REFRESH_MS)
    const stopApi = this.api.onEvent((event) => this.#handleEvent(event))
    const stopEngine = local.onEvent((event) => {
      // A new PC is registered only after the sign-in. The engine reports that as a change of the remote status.
      if (event.type === 'remote.changed' && !this.state.list?.selfId) void this.#load()
      if (event.type !== 'auth.changed') return
      if (!event.status.signedIn) this.#signOut()
      void this.#load()
    })
    return () => {
      clearInterval(timer)
      stopApi()
      stopEngine()
    }
  }

  showThisPc = () => this.set({ shown: undefined, note: undefined })

  pick = ({ pc, paired, self }: PickerEntry) => {
    if (self) this.showThisPc()
    else if (paired) void this.#showPc(pc.id)
    else if (!pc.remote_enabled) this.set({ note: PCS.turnOnRemote(pc.name) })
    else if (!isOn(pc)) this.set({ note: PCS.pcIsOff(pc.name) })
    else void this.pair(pc)
  }

  async pair(pc: PcRow): Promise<void> {
    const asking: PairSheet = { pc, phase: 'asking' }
    this.set({ sheet: asking, note: undefined })
    const start = await this.api.pair(pc.id).catch((): PairStart => ({ kind: 'failed' }))
    const { sheet } = this.state
    if (sheet === asking) {
      this.set({
        sheet:
          start.kind === 'requested'
            ? { pc, phase: 'waiting', code: start.code }
            : { pc, phase: 'result', text: pairEndText(start, pc.name) },
      })
    }
  }

  cancelPair = () => {
    const { sheet } = this.state
    // If the call fails, the pairing expires by itself within minutes.
    if (sheet) this.api.cancelPair(sheet.pc.id).catch(() => {})
    this.set({ sheet: undefined })
  }

  async unpair(id: string): Promise<void> {
    // If the call fails, the reloaded list still shows the PC as paired.
    await this.api.unpair(id).catch(() => {})
    const { shown, openedIds, states } = this.state
    this.set({
      shown: shown === id ? undefined : shown,
      openedIds: openedIds.filter((other) => other !== id),
      states: { ...states, [id]: undefined },
    })
    void this.#load()
  }

  async pairAgain(pc: PcRow): Promise<void> {
    await this.unpair(pc.id)
    await this.pair(pc)
  }

  async #showPc(id: string) {
    const { openedIds } = this.state
    this.set({
      shown: id,
      note: undefined,
      openedIds: openedIds.includes(id) ? openedIds : [...openedIds, id],
    })
    try {
      this.#setConnection(id, await this.api.connect(id))
    } catch {
      // Show no note if the person has gone back to this PC: it opens a menu, which would take the focus from their
      // typing.
      if (this.state.shown === id) this.set({ shown: undefined, note: PCS.failed })
    }
  }

  #handleEvent(event: OtherPcsEvent) {
    const { sheet } = this.state
    if (event.type === 'changed') void this.#load()
    if (event.type === 'state') this.#setConnection(event.pcId, event.state)
    if (event.type !== 'paired' || sheet?.pc.id !== event.pcId) return
    if (event.result.kind === 'paired') {
      this.set({ sheet: undefined })
      void this.#showPc(event.pcId)
    } else {
      this.set({ sheet: { pc: sheet.pc, phase: 'result', text: pairEndText(event.result, sheet.pc.name) } })
    }
  }

  async #load() {
    const number = ++this.#asked
    let list: OtherPcsList | undefined
    try {
      list = await this.api.list()
    } catch (error) {
      // While offline, the last list stays. Without it the other PCs' screens would close, and the text typed there
      // would be lost.
      if ((error as Error).message !== 'signed_out') return
    }
    if (number <= this.#applied) return
    this.#applied = number
    const { shown } = this.state
    const listed = entriesOf(list).some(({ pc }) => pc.id === shown)
    this.set({ list, shown: listed ? shown : undefined })
  }

  /** Empties the state. Lists that were requested before are ignored when they arrive. */
  #signOut() {
    this.#applied = this.#asked
    this.set(NOTHING)
  }

  #setConnection(id: string, state: RelayConnectionState) {
    this.set({ states: { ...this.state.states, [id]: state } })
  }

  protected override set(change: Partial<PcsState>) {
    // While nobody is signed in, most loads change nothing, and must not render the window again.
    if (Object.entries(change).some(([key, value]) => this.state[key as keyof PcsState] !== value))
      super.set(change)
  }
}
