import type { Emit } from '../../core'
import type { ApprovalSettings } from '../approval-settings'
import type { ApprovalStore } from '../approval-store'
import type { DesktopTarget } from '../cards/desktop-ask'
import type { ImageEstimate, OwnTools } from '../own-tools'
import type { VaultGate } from '../vault/vault-gate'
import type { SecretPaths } from './secret-paths'

/** What the permission check needs. The optional members belong to services that may be absent. */
export interface PermissionDeps {
  approvals: ApprovalStore
  approvalSettings: ApprovalSettings
  secrets: SecretPaths
  ownTools: OwnTools
  emit: Emit
  /** Whether the conversation is that of a project manager. */
  isPmSeat?(key: string): boolean
  /** The folders of all projects. */
  projectFolders?(): string[]
  /** Whether a commit in the folder would run a hook. If missing, every commit counts as one that does. */
  runsCommitHook?(folder: string): Promise<boolean>
  vault?: VaultGate
  browser?: BrowserGuard
  /** If missing, there are no desktop tools. */
  desktopTargets?(key: string, tool: string, input: unknown): Promise<DesktopTargets | null>
  /** The current folders of the conversation's main shell, as far as the system tells. */
  terminalFolders?(key: string): Promise<string[]>
  /**
   * What would receive a typed line instead of the shell, such as a running program, as a text for the card. Null if
   * the shell would run the line.
   */
  terminalHolder?(key: string): Promise<string | null>
  /** The estimated price of an image run; null if there is none. */
  toolEstimate?(key: string, cwd: string, input: unknown): Promise<ImageEstimate | null>
  /** The symbolic links below a folder that belong to its repository. */
  trackedLinks?(folder: string): Promise<string[]>
}

export interface BrowserGuard {
  /** The origin of the page on which the conversation's agent works. */
  browserOrigin(key: string): Promise<string | null>
  /** Records the site for which the person approved this call. On another site the browser refuses it. */
  allowedOn(key: string, tool: string, input: unknown, site: string | null): void
  /** The origin to which a typed address leads. */
  addressOrigin(address: string): string | null
  /** Whether the call is refused because video meetings are left to the person. */
  browserMeetRefused(tool: string, input: unknown, pageOrigin: string | null): boolean
}

/** The applications on which a desktop call would act, or the reason why it cannot. */
export type DesktopTargets = { ok: true; targets: DesktopTarget[] } | { ok: false; message: string }
