import type { DesktopTargets } from '../approvals'
import type { ToolServer } from '../tool-servers'
import type { LeaseRefusal } from './desktop-lease'

/** Takes and releases the lease for one conversation, around each call that acts. */
export interface LeasePair {
  begin(): LeaseRefusal | null
  end(): void
}

/** How the application lets agents control the desktop. */
export interface EngineDesktop {
  /** The conversation's tool server; undefined while the tools of the desktop control program are unknown. */
  mcp(key: string, lease: LeasePair): Promise<ToolServer | undefined> | undefined
  /** What a call would act on, for its approval. */
  targets(key: string, tool: string, input: unknown): Promise<DesktopTargets | null>
  /** Called with the new holder of the lease, or null. */
  onLease(key: string | null): void
}
