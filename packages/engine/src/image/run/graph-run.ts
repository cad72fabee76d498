/*
 * Runs one graph and keeps a single mutable record of its nodes, of which callers receive only
 * copies. Nothing starts until `startNodes` is called from outside. From then on the run drives
 * itself: `execute` runs a node, writes its end and cost into the record and calls `startNodes`
 * again, which starts the followers or ends the run. Values travel from node to node through
 * `outputs`, while costs collect in a `Spending` object that the node's model calls change.
 */
import type { FlowNode, FlowRun, FlowRunNode } from '@pelmoria/contract'
import { cut, failureText, isWithin } from '../../core'
import { keyOf } from '../cache/cache-key'
import { relOf } from '../cache/result-path'
import type { FlowValue } from '../flow/flow-value'
import { roundUsd } from '../flow/usd'
import { imageDir } from '../graph-files/image-folder'
import { withMarginUsd } from '../keys/payment'
import { nodeKind } from '../kinds/node-kinds'
import type { Step } from '../spend/spend-rows'
import { executeNode } from './execute-node'
import type { Spending } from './execution'
import { inputsOf } from './inputs-of'
import { nextStates } from './next-states'
import type { RunOptions, RunPc } from './run-options'

/** Number of nodes that run at once. */
const CONCURRENCY = 3
const ERROR_MAX = 400
/** Nodes of these kinds return the person's own files. */
const INPUT_KINDS: readonly string[] = ['input', 'video_input', 'audio_input']

/**
 * The cost is left out because `execute` takes it from `spending`, which is also filled in when
 * the node throws.
 */
type NodeEnd = Omit<FlowRunNode, 'costUsd'>

/** A running graph. Starts the nodes in order, passes on their values and maintains the record. */
export class GraphRun {
  /**
   * Resolves with a copy of the final record, also for a failed or cancelled run. Nothing here
   * rejects it.
   */
  readonly done: Promise<FlowRun>
  private readonly record: FlowRun
  private readonly nodes: ReadonlyMap<string, FlowNode>
  private readonly outputs = new Map<string, FlowValue[]>()
  private readonly creditNodes = new Set<string>()
  private readonly stopping = new AbortController()
  private keepsClips = false
  private finish: (run: FlowRun) => void = () => {}

  constructor(
    private readonly options: RunOptions,
    private readonly pc: RunPc,
    private readonly order: readonly string[],
  ) {
    const { id, name, graph, by, estimateUsd } = options
    this.nodes = new Map(graph.nodes.map((node) => [node.id, node]))
    this.record = {
      ...{ id, graph: name, status: 'running', startedAt: pc.now(), endedAt: null, estimateUsd },
      ...{ costUsd: 0, by },
      nodes: Object.fromEntries(order.map((node) => [node, { state: 'waiting', costUsd: 0 }])),
    }
    // The executor runs synchronously, so `finish` is already the real resolver when the
    // constructor returns.
    this.done = new Promise((resolve) => {
      this.finish = resolve
    })
  }

  copy(): FlowRun {
    return structuredClone(this.record)
  }

  stop(keepsClips: boolean): void {
    // A second stop changes nothing, so the first call's choice about clips stands.
    if (this.aborted || this.record.endedAt !== null) return
    // Set before the abort, since abort listeners run synchronously and may ask `keepsClip` at
    // once.
    this.keepsClips = keepsClips
    this.stopping.abort()
    this.startNodes() // starts nothing any more, but cancels the waiting nodes
  }

  /** Starts every node that can start. Ends the run when none is left. */
  startNodes(): void {
    const { record, order, options, aborted } = this
    if (record.endedAt !== null) return
    const { nodes } = record
    const { edges } = options.graph
    const changes = nextStates({ order, nodes, edges, concurrency: CONCURRENCY, aborted })
    // All new states are written before any node executes, because `setNote` drops notes of nodes
    // that are not running.
    for (const [id, state] of changes) this.changeNode(id, { state })
    if (changes.size > 0) this.publish()
    // Not awaited, so the nodes run side by side. `execute` turns a node's error into a state.
    for (const [id, state] of changes) if (state === 'running') this.execute(id)
    // After a stop, nodes still running keep the run open until they have ended.
    const open = Object.values(nodes).some(({ state }) => state === 'waiting' || state === 'running')
    if (!open) this.end()
  }

  private get aborted(): boolean {
    return this.stopping.signal.aborted
  }

  private async execute(id: string): Promise<void> {
    const spending: Spending = { usd: 0, bookedUsd: 0, cutOff: false, paidWithCredits: false }
    // A failure becomes an ordinary end here, so that the cost below is booked in either case.
    const end = await this.runNode(id, spending).catch((error: unknown) => this.failure(error))
    this.changeNode(id, { ...end, costUsd: this.book(id, spending) })
    if (spending.paidWithCredits) this.creditNodes.add(id)
    this.publish()
    // This node no longer occupies a place, and its followers may now have all their inputs.
    this.startNodes()
  }

  private async runNode(id: string, spending: Spending): Promise<NodeEnd> {
    const { options, pc, outputs, stopping } = this
    const { cwd, graph } = options
    const node = this.nodes.get(id)
    const kind = node && nodeKind(node.kind)
    if (!kind) throw new Error(`unknown kind "${node?.kind}"`)
    const inputs = inputsOf(graph, id, outputs)
    const { values, cached, partial, note } = await executeNode({
      ...{ options, pc, node, kind, inputs, spending },
      key: await keyOf(node, inputs, cwd),
      step: this.stepOf(id),
      signal: stopping.signal,
      // A function and not a value, because the flag can change while the node is running.
      keepsClip: () => this.keepsClips,
      note: (text, pc) => this.setNote(id, text, pc),
    })
    // Stored before `execute` marks the node as finished, so a follower finds its inputs when it
    // starts.
    outputs.set(id, values)
    const files = INPUT_KINDS.includes(node.kind) ? [] : values.flatMap((value) => resultFiles(cwd, value))
    return {
      state: cached ? 'cached' : 'done',
      ...(files.length > 0 && { files }),
      ...(partial && { error: partial }),
      ...(note && { note }),
    }
  }

  private failure(error: unknown): NodeEnd {
    // After a stop, every error counts as a cancellation, whatever its cause.
    if (this.aborted) return { state: 'cancelled', note: undefined }
    return { state: 'failed', error: cut(failureText(error), ERROR_MAX), note: undefined }
  }

  private stepOf(node: string): Step {
    // Where `clipPayers` names another node for this one, the ledger entry carries that node's id.
    const { id: runId, sessionKey, clipPayers } = this.options
    return { runId, nodeId: clipPayers?.get(node) ?? node, sessionKey }
  }

  /**
   * Books a node's cost, also when it failed, and returns it. If a call was cut off, at least the node's estimated
   * price counts.
   */
  private book(id: string, { usd, bookedUsd, cutOff, paidWithCredits }: Spending): number {
    const price = this.options.prices.get(id) ?? 0
    // With a price of 0.60, 0.10 spent and booked so far, and a call cut off without credits, the
    // node counts 0.60 and the ledger receives the remaining 0.50.
    const spentUsd = cutOff ? Math.max(usd, paidWithCredits ? withMarginUsd(price) : price) : usd
    // Guarded, because an exception here would keep `execute` from starting the next nodes, and
    // `done` would stay pending.
    this.callListener(() => this.pc.spend.record({ ...this.stepOf(id), usd: roundUsd(spentUsd - bookedUsd) }))
    return roundUsd(spentUsd)
  }

  /**
   * Without a PC name, the one already shown stays. Without a text, the note is cleared.
   */
  private setNote(id: string, note?: string, pc = this.record.nodes[id]?.pc): void {
    const node = this.record.nodes[id]
    // Drops notes that arrive after the node's end, and repeated ones that would publish an
    // unchanged record.
    if (node?.state !== 'running' || (node.note === note && node.pc === pc)) return
    this.changeNode(id, { note, pc })
    this.publish()
  }

  private changeNode(id: string, fields: Partial<FlowRunNode>): void {
    // A field given as `undefined` overwrites the old value, which is how a failure clears the
    // last note. An absent field stays as it was.
    Object.assign(this.record.nodes[id] ?? {}, fields)
  }

  private publish(): void {
    this.callListener(() => this.options.onChange?.(this.copy()))
  }

  /** Calls a listener. Its exceptions do not affect the run. */
  private callListener(listener: () => void): void {
    try {
      listener()
    } catch (error) {
      console.error('[pelmoria] a listener of an image run failed', error)
    }
  }

  private end(): void {
    const { record, creditNodes: onCredits, options, pc } = this
    this.callListener(() => pc.spend.release(options.id))
    const nodes = Object.entries(record.nodes)
    const sum = (paid: typeof nodes) => roundUsd(paid.reduce((usd, [, { costUsd }]) => usd + costUsd, 0))
    const failed = nodes.some(([, { state }]) => state === 'failed')
    // A stop outranks a failure: a run with a failed node that was then stopped is cancelled.
    record.status = this.aborted ? 'cancelled' : failed ? 'failed' : 'done'
    // From here on, `startNodes` and `stop` return without doing anything.
    record.endedAt = pc.now()
    record.costUsd = sum(nodes)
    // This is a part of `costUsd`, not an addition to it.
    if (onCredits.size > 0) record.creditUsd = sum(nodes.filter(([id]) => onCredits.has(id)))
    this.publish()
    this.finish(this.copy())
  }
}

/**
 * The path by which pages know a value's file. Empty for texts and for files outside the image folder, such as the
 * person's own.
 */
const resultFiles = (cwd: string, value: FlowValue): string[] =>
  value.type !== 'text' && isWithin(imageDir(cwd), value.path) ? [relOf(cwd, value.path)] : []
