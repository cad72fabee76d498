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
  /** Whether conversations that nobody uses are archived. */
  autoHide(): boolean
  memory(): MemoryReading
  /** Makes the agent program show the person's own login again. */
  restoreDisplay?(): Promise<string>
  /** A conversation whose threads are at work is neither archived nor handed over. */
  threadsBusy?(key: string): boolean
  /** Whether long conversations go on in new ones by themselves. */
  handoffAuto(): boolean
  handoffTuning?: Partial<HandoffTuning>
  /** The script with which agents record a lesson, while they have it. */
  handoffScript?(): string | null
  /** What another service keeps for the conversation now belongs to the one that carries it on. */
  handedOver?(from: string, to: string): void
  /** The assistant's conversation began anew under the same key. */
  startedOver?(key: string): void
  /** Around the removal of a conversation; the second is called after a failure too. */
  sessionRemoving?(key: string): void
  sessionRemoved?(key: string): void
  /** Before the project's conversations are removed. The second is called only when that failed. */
  projectRemoving?(projectId: string): void
  projectKept?(projectId: string): void
  /** Releases what other services hold for a conversation that goes. */
  forgetConversation?(key: string): void
}
