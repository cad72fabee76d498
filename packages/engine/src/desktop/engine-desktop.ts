import type { DesktopTargets } from '../approvals'
import type { ToolServer } from '../tool-servers'
import type { LeaseRefusal } from './desktop-lease'

/** The lease as one conversation uses it: around each call that acts. */
export interface LeasePair {
  begin(): LeaseRefusal | null
  end(): void
}

/** The shell's desktop control. */
export interface EngineDesktop {
  /** The conversation's tool server; none while the control program's tools are not known. */
  mcp(key: string, lease: LeasePair): Promise<ToolServer | undefined> | undefined
  /** What a call would act on, for its approval. */
  targets(key: string, tool: string, input: unknown): Promise<DesktopTargets | null>
  /** The lease has changed hands. */
  onLease(key: string | null): void
}
