import type { MemoryReading } from '../../agents'
import type { ApprovalStore } from '../../approvals'
import type { Db, DeferredWrites } from '../../core'
import type { HandoffTuning } from '../handoff/handoff-deps'
import type { SessionDeps } from '../session-deps'

export interface SessionManagerDeps
  extends Omit<SessionDeps, 'tables' | 'onChildCount' | 'mayStart' | 'onIdle' | 'handoff'> {
  db: Db
  writes: DeferredWrites
  approvals: ApprovalStore
  pcId: string
  /** The folder of the built-in assistant. */
  zunDir: string
  projectDir(projectId: string): string | undefined
  /** Whether unused conversations are archived. */
  autoHide(): boolean
  memory(): MemoryReading
  /** Sets the account that the agent program displays back to the person's own login. */
  restoreDisplay?(): Promise<string>
  /** Whether threads of the conversation are at work. It is then neither archived nor handed over. */
  threadsBusy?(key: string): boolean
  /** Whether long conversations are handed over to new ones automatically. */
  handoffAuto(): boolean
  handoffTuning?: Partial<HandoffTuning>
  /**
   * The path of the script with which agents record a lesson. They may run it also while they write a handoff note.
   * Null while it is not installed.
   */
  handoffScript?(): string | null
  /** Moves what other services store for the conversation to the one that continues it. */
  handedOver?(from: string, to: string): void
  /** Called when the assistant's conversation was emptied. It keeps its key. */
  startedOver?(key: string): void
  /** Called before and after the removal of a conversation; the second also when the removal fails. */
  sessionRemoving?(key: string): void
  sessionRemoved?(key: string): void
  /** Called before the project's conversations are removed. `projectKept` follows only if the removal fails. */
  projectRemoving?(projectId: string): void
  projectKept?(projectId: string): void
  /** Releases what other services hold for a removed conversation. */
  forgetConversation?(key: string): void
}
