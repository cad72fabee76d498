import type { Emit } from '../../core'
import type { ApprovalSettings } from '../approval-settings'
import type { ApprovalStore } from '../approval-store'
import type { DesktopTarget } from '../cards/desktop-ask'
import type { ImageEstimate, OwnTools } from '../own-tools'
import type { VaultGate } from '../vault/vault-gate'
import type { SecretPaths } from './secret-paths'

/** What the permission check works with. The optional members belong to services that may be absent. */
export interface PermissionDeps {
  approvals: ApprovalStore
  approvalSettings: ApprovalSettings
  secrets: SecretPaths
  ownTools: OwnTools
  emit: Emit
  /** Whether the conversation manages a project. */
  isPmSeat?(key: string): boolean
  vault?: VaultGate
  browser?: BrowserGuard
  /** Without it there are no desktop tools. */
  desktopTargets?(key: string, tool: string, input: unknown): Promise<DesktopTargets | null>
  /** Where the conversation's main shell is now, as far as the system tells. */
  terminalFolders?(key: string): Promise<string[]>
  /** Who would get a line typed into it, in words for the card. Null when it would be a command of its own. */
  terminalHolder?(key: string): Promise<string | null>
  /** Prices an image run before its call is decided; null when it cannot be priced. */
  toolEstimate?(key: string, cwd: string, input: unknown): Promise<ImageEstimate | null>
}

export interface BrowserGuard {
  /** Origin of the page that the conversation's agent works on. */
  browserOrigin(key: string): Promise<string | null>
  /** Ties the conversation's next such call to the site for which it was allowed. */
  allowedOn(key: string, tool: string, input: unknown, site: string | null): void
  /** Origin to which a typed address leads. */
  addressOrigin(address: string): string | null
  /** Video meetings are left to the person. */
  browserMeetRefused(tool: string, input: unknown, front: string | null): boolean
}

/** Where a desktop call would act, or why it cannot. */
export type DesktopTargets = { ok: true; targets: DesktopTarget[] } | { ok: false; message: string }
