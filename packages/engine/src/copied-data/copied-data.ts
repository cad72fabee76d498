import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { COPIED_DATA_TOOL, fields, text } from '@pelmoria/contract'
import type { ApprovalStore } from '../approvals'
import { type Core, readJson } from '../core'
import type { Conversation } from '../sessions'
import { COPIED_DATA_QUESTION } from './texts'

const MACHINE_KEY = 'machine_id'
const COPY_KEY = 'copy_id'
/** Exists while the question is open. */
const COPIED_FROM_KEY = 'copied_from'
const REPLACED_KEY = 'replaced_pc'

/**
 * Whether this PC continues the unattended work of the PC from which its data were copied. "none" means that there was
 * nothing to ask in this run.
 */
type Answer = 'none' | 'yes' | 'no'

interface CopiedDataDeps extends Pick<Core, 'db' | 'settings' | 'emit' | 'log' | 'dataDir' | 'pcId'> {
  /** The operating system's id of this machine. Without it a copy is not noticed. */
  machineId?: string
  approvals: Pick<ApprovalStore, 'create' | 'pending' | 'waitFor'>
  assistant: Pick<Conversation, 'key' | 'refreshView'>
  /** Switches the mail autopilot off in this copy of the data, since the other PC still runs it. */
  leaveMailTo(otherPc: string): void
}

/**
 * Notices that the data folder was copied from another PC, and asks the person whether this PC continues what runs
 * without them. Otherwise both PCs would do the same work.
 */
export class CopiedData {
  private readonly listeners: ((answer: Answer) => void)[] = []
  private answer: Answer = 'none'
  /** Whether this is the copy's first start. */
  readonly isNew: boolean

  constructor(private readonly deps: CopiedDataDeps) {
    this.isNew = this.noticeCopy()
    // Subscribe now, not in `start`: the window opens before that, and the person may answer at once.
    for (const { id } of this.cards()) this.watch(id)
  }

  /** A new id for each copy; undefined if the data were never copied. */
  get copyId(): string | undefined {
    return this.deps.settings.get(COPY_KEY)
  }

  /** Unlike `pcId`, which belongs to the data, this id never stands for two PCs. */
  get ownId(): string {
    return this.copyId ?? this.deps.pcId
  }

  /** The `ownId` of the PC whose unattended work this one continues. */
  get replacedPc(): string | undefined {
    return this.deps.settings.get(REPLACED_KEY)
  }

  start(): void {
    if (this.isAsking && this.cards().length === 0) this.ask()
  }

  /** Calls the listener once: at once if no question is open, otherwise when the person has answered. */
  whenAnswered(listener: (answer: Answer) => void): void {
    if (this.isAsking) this.listeners.push(listener)
    else listener(this.answer)
  }

  private get isAsking(): boolean {
    return this.deps.settings.get(COPIED_FROM_KEY) !== undefined
  }

  /** Stores this machine's id. Returns whether the stored one was of another machine. */
  private noticeCopy(): boolean {
    const { db, settings, log, dataDir, machineId, leaveMailTo } = this.deps
    const stored = settings.get(MACHINE_KEY)
    if (machineId === undefined || machineId === stored) return false
    const earlier = stored ?? machineOfRelayKeys(dataDir)
    const isCopy = earlier !== undefined && earlier !== machineId
    try {
      db.transaction(() => {
        settings.set(MACHINE_KEY, machineId)
        if (!isCopy) return
        const from = settings.get(COPIED_FROM_KEY) ?? this.ownId
        leaveMailTo(from)
        settings.set(COPIED_FROM_KEY, from)
        settings.set(COPY_KEY, randomUUID())
        settings.delete(REPLACED_KEY)
      })()
      if (isCopy) log('data.copied', null, { copyId: this.copyId })
      return isCopy
    } catch (error) {
      // A full disk must not keep the engine from starting. The next start repeats this.
      log('data.machine-failed', null, { error: String(error) })
      return false
    }
  }

  private cards() {
    const { approvals, assistant } = this.deps
    return approvals.pending(assistant.key).filter(({ tool }) => tool === COPIED_DATA_TOOL)
  }

  private ask(): void {
    const { approvals, assistant, emit, log } = this.deps
    const approval = approvals.create(assistant.key, COPIED_DATA_TOOL, COPIED_DATA_QUESTION, null)
    log('approval.requested', assistant.key, { id: approval.id, tool: COPIED_DATA_TOOL })
    emit({ type: 'approval.requested', approval })
    assistant.refreshView()
    this.watch(approval.id)
  }

  private async watch(card: string): Promise<void> {
    const { status } = await this.deps.approvals.waitFor(card)
    try {
      // A card is "interrupted" when the person removes its conversation. That is no answer.
      if (status === 'interrupted') this.ask()
      else this.settle(status === 'declined' ? 'no' : 'yes')
    } catch (error) {
      this.deps.log('data.answer-failed', null, { error: String(error) }) // The next start asks again.
    }
  }

  private settle(answer: Answer): void {
    const { settings, log } = this.deps
    const from = settings.get(COPIED_FROM_KEY)
    if (from === undefined) return
    this.answer = answer
    if (answer === 'yes') settings.set(REPLACED_KEY, from)
    log('data.copy-answered', null, { answer })
    for (const listener of this.listeners.splice(0)) listener(answer)
    settings.delete(COPIED_FROM_KEY) // Last, so that after a crash the question comes again.
  }
}

/** Data without a stored machine id may have it in the file of the relay's keys. */
const machineOfRelayKeys = (dataDir: string): string | undefined =>
  text(fields(readJson(path.join(dataDir, 'relay-host-key.json'))).machine)
