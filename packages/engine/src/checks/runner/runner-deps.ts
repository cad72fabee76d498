/*
 * Describes what running checks needs from the engine, with the larger services narrowed to a few
 * members. The optional functions may be absent: `executeCheck` then gives the check an empty
 * project list, and leaves `foldersInUse` and `tax` out of its context.
 */
import type { AppId, TaxState } from '@pelmoria/contract'
import type { ApprovalStore } from '../../approvals'
import type { Core, Emit } from '../../core'
import type { CheckConversation, Conversation } from '../../sessions'
import type { CheckDefinition, CheckProject } from '../check-definition'

export interface RunnerDeps extends Pick<Core, 'db' | 'writes' | 'settings' | 'clock' | 'emit' | 'log'> {
  checks: readonly CheckDefinition[]
  approvals: Pick<ApprovalStore, 'create' | 'waitFor' | 'closeByToolPrefix'>
  /** The assistant's conversation, where cards and proposals appear. */
  zun: Pick<Conversation, 'key' | 'post' | 'refreshView'>
  /**
   * Prompts are asked in this folder unless the check names another.
   */
  zunDir: string
  /** Creates a temporary conversation. Only `listener` receives its events. */
  openSession(cwd: string, listener: Emit): CheckConversation
  projects?(): CheckProject[]
  foldersInUse?(): string[]
  appInstalled?(app: AppId): boolean
  tax?(year: number): Promise<TaxState | null>
}
