import path from 'node:path'
import { PERSON, stricter, type TurnOrigin } from '../../approvals'
import type { SessionTables } from '../tables'
import { PlannedJobs } from './planned-jobs'
import type { TurnRecord } from './turn-record'

/** Facts about a conversation's history beyond its stored row. Replaced when the conversation is emptied. */
export class HistoryState {
  readonly jobs: PlannedJobs
  readonly #createdFiles: string[] = []
  /** Time of the first message; null until it is read. */
  #started: number | null = null
  /** Whether the latest turn failed; null until it is read. */
  #latestTurnFailed: boolean | null = null
  #contextTokens: number | null = null
  #latestTurn: Pick<TurnRecord, 'network' | 'tag'> = { network: false, tag: null }
  readonly #networkAgents = new Map<string, TurnOrigin>()
  readonly #knownAgents = new Set<string>()
  readonly #startedWorkflows = new Set<string>()

  constructor(
    private readonly key: string,
    private readonly tables: SessionTables,
  ) {
    this.jobs = new PlannedJobs(key, tables)
  }

  /** Absolute paths of files that the agent wrote inside the conversation's folder. */
  get createdFiles(): readonly string[] {
    return this.#createdFiles
  }

  get contextTokens(): number | null {
    return this.#contextTokens
  }

  /** Origin of the latest turn. */
  get lastNetwork(): TurnOrigin {
    return this.#latestTurn.network
  }

  /** The tag for what asked for the latest turn's work, such as an automation. */
  get lastTag(): string | null {
    return this.#latestTurn.tag
  }

  /**
   * The origins of sub-agents, workflows and other background tasks, by their ids. Those that work for the person are
   * left out.
   */
  get networkAgents(): ReadonlyMap<string, TurnOrigin> {
    return this.#networkAgents
  }

  get knownAgents(): ReadonlySet<string> {
    return this.#knownAgents
  }

  startedAt(): number | null {
    this.#started ??= this.tables.messages.firstAt(this.key)
    return this.#started
  }

  /** Resets the time of the first message, which may have been the removed one. */
  messageRemoved(): void {
    this.#started = null
  }

  lastTurnFailed(): boolean {
    this.#latestTurnFailed ??= this.tables.turns.latestFailed(this.key)
    return this.#latestTurnFailed
  }

  setLastTurnFailed(failed: boolean): void {
    this.#latestTurnFailed = failed
  }

  turnBegan(turn: Pick<TurnRecord, 'network' | 'tag'>): void {
    this.#latestTurn = turn
    this.#latestTurnFailed = false
  }

  /** Gives the latest turn, and the agent's work after it, a less trusted origin. */
  makeLatestTurnStricter(origin: TurnOrigin): void {
    this.#latestTurn.network = stricter(this.#latestTurn.network, origin)
  }

  setContextTokens(tokens: number | null): void {
    this.#contextTokens = tokens
  }

  addCreatedFile(file: string): void {
    if (!this.#createdFiles.includes(file)) this.#createdFiles.push(file)
  }

  /** Updates the paths of the created files after the folder was moved. */
  folderMoved(from: string, to: string): void {
    const files = this.#createdFiles.map((file) => path.join(to, path.relative(from, file)))
    this.#createdFiles.splice(0, files.length, ...files)
  }

  addSubagent(id: string): void {
    this.#knownAgents.add(id)
  }

  addWorkflow(id: string): void {
    this.#startedWorkflows.add(id)
  }

  setAgentOrigin(id: string, origin: TurnOrigin): void {
    this.#networkAgents.set(id, origin)
  }

  /** Gives agents the origin of their workflow. They stay unknown if the workflow's start was missed. */
  addWorkflowAgents(workflowId: string, agentIds: readonly string[]): void {
    if (!this.#startedWorkflows.has(workflowId)) return
    const origin = this.#networkAgents.get(workflowId)
    for (const id of agentIds) {
      this.#knownAgents.add(id)
      if (origin) this.setAgentOrigin(id, stricter(this.#networkAgents.get(id) ?? PERSON, origin))
    }
  }
}
