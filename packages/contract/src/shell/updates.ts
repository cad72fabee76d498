import type { Channels } from './channels'

/** Why the application does not update itself. "dev" also stands for a build without an update feed. */
export type UpdatesOffReason = 'dev' | 'store' | 'portable' | 'install-failed'

export interface UpdateStatus {
  /** The running version. */
  version: string
  state: 'idle' | 'checking' | 'downloading' | 'ready' | 'latest' | 'error' | 'off'
  why?: UpdatesOffReason
  /** The version that is being downloaded or is ready; with "install-failed", the one that did not take effect. */
  next?: string
  percent?: number
  checkedAt?: number
  message?: string
  /** The cloud refuses the running version. */
  required?: true
}

/** Requests fail while the application still starts; the first status is pushed then. */
export interface ShellUpdates {
  status(): Promise<UpdateStatus>
  /** Answers when the check is over. */
  check(): Promise<UpdateStatus>
  /** Restarts into the new version, if one is ready. */
  install(): void
  /** The page sends a file, which a restart would cut off. Told again and again as it goes on. */
  sending(): void
  onStatus(listener: (status: UpdateStatus) => void): () => void
}

export const UPDATES_CHANNELS: Channels<ShellUpdates> = {
  status: ['request', 'updates:status'],
  check: ['request', 'updates:check'],
  install: ['message', 'updates:install'],
  sending: ['message', 'updates:sending'],
  onStatus: ['push', 'updates:status'],
}
