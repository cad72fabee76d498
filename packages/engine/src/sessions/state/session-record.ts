import type { ConversationKind, ModeSetting, ProviderId } from '@pelmoria/contract'
import {
  type CodeMode,
  codeFromColumns,
  codeToColumns,
  newModeColumns,
  workflowFromColumn,
  workflowToColumn,
} from '../modes/mode-columns'
import type { SessionRow, SessionTables } from '../tables'

export const findOrAddRow = (
  { sessions }: SessionTables,
  key: string,
  kind: ConversationKind,
  cwd: string,
): SessionRow =>
  sessions.get(key) ??
  sessions.add({ key, kind, cwd, ...newModeColumns(kind === 'project' ? 'auto' : 'off') })

/**
 * An in-memory copy of a conversation's database row. Each setter writes the column first, then the field.
 * `SessionState` offers it as `Readonly`, so that only the setters change a field.
 */
export class SessionRecord {
  projectId: string | null
  /** The account in use; null for the person's own. */
  accountId: string | null
  providerId: ProviderId
  providerModel: string | null
  /** The agent program's own id of this conversation, with which it is resumed. */
  providerSessionId: string | null
  workflowSetting: ModeSetting
  /** Whether the agent has turned the workflow mode on under "auto". */
  workflowAutoOn: boolean
  code: Readonly<CodeMode>
  /** Whether the agent session really runs in code mode; null until that is known. */
  codeModeActive: boolean | null
  betaOn: boolean
  title: string | null
  updatedAt: number
  #archivedAt: number | null

  constructor(
    private readonly key: string,
    private readonly tables: SessionTables,
    row: SessionRow,
  ) {
    this.projectId = row.project_id
    this.accountId = row.account_id
    this.providerId = row.provider
    this.providerModel = row.provider_model
    this.providerSessionId = row.provider_session_id
    this.workflowSetting = workflowFromColumn(row.workflow_mode)
    this.workflowAutoOn = row.workflow_auto_on === 1
    this.code = codeFromColumns(row.code_mode, row.code_mode_auto)
    this.codeModeActive = row.code_mode_active === null ? null : row.code_mode_active === 1
    this.betaOn = row.beta === 1
    this.title = row.title
    this.updatedAt = row.updated_at ?? 0
    this.#archivedAt = row.archived_at
  }

  /** A negative stored time means that the conversation was taken out of the archive. */
  get archivedAt(): number | null {
    return this.#archivedAt !== null && this.#archivedAt < 0 ? null : this.#archivedAt
  }

  setAccount(id: string | null): void {
    this.store({ account_id: id })
    this.accountId = id
  }

  /** Sets the provider and resets the modes, as in a new conversation of that provider. */
  setProvider(id: ProviderId): void {
    const modes = newModeColumns(id === 'claude' ? 'auto' : 'off')
    this.store({ provider: id, ...modes, workflow_auto_on: 0, code_mode_active: null })
    this.providerId = id
    this.workflowSetting = workflowFromColumn(modes.workflow_mode)
    this.workflowAutoOn = false
    this.code = codeFromColumns(modes.code_mode, modes.code_mode_auto)
    this.codeModeActive = null // not known yet for the new session
  }

  setModel(model: string | null): void {
    this.store({ provider_model: model })
    this.providerModel = model
  }

  setProviderSession(id: string | null): void {
    this.store({ provider_session_id: id, code_mode_active: null })
    this.providerSessionId = id
    this.codeModeActive = null // not known yet for the new session
  }

  setWorkflow(setting: ModeSetting, autoOn: boolean): void {
    this.store({ workflow_mode: workflowToColumn(setting), workflow_auto_on: Number(autoOn) })
    this.workflowSetting = setting
    this.workflowAutoOn = autoOn
  }

  setCode(code: CodeMode): void {
    this.store({ ...codeToColumns(code), code_mode_active: null })
    this.code = code
    this.codeModeActive = null // not known yet for the new setting
  }

  setCodeActive(active: boolean): void {
    this.store({ code_mode_active: Number(active) })
    this.codeModeActive = active
  }

  setBeta(on: boolean): void {
    this.store({ beta: Number(on) })
    this.betaOn = on
  }

  setTitle(title: string | null): void {
    this.store({ title })
    this.title = title
  }

  /** Stores the time of a new message, and the title. */
  setUpdatedAtAndTitle(updatedAt: number, title: string | null): void {
    this.store({ updated_at: updatedAt, title })
    this.updatedAt = updatedAt
    this.title = title
  }

  /** A negative time means: taken out of the archive at that time. */
  setArchived(at: number): void {
    this.store({ archived_at: at })
    this.#archivedAt = at
  }

  /** Moves the whole history to another key and drops the agent session. */
  moveHistory(archiveKey: string): void {
    const { atomicallyNow, sessions } = this.tables
    atomicallyNow(() => sessions.moveHistory(this.key, archiveKey))
    this.providerSessionId = null
    this.workflowAutoOn = false
  }

  private store(columns: Partial<SessionRow>): void {
    this.tables.sessions.update(this.key, columns)
  }
}
