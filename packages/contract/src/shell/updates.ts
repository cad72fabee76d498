import type { Channels } from './channels'

/** Why the application does not update itself. "dev" also means a build without an update feed. */
export type UpdatesOffReason = 'dev' | 'store' | 'portable' | 'install-failed'

export interface UpdateStatus {
  /** The running version. */
  version: string
  state: 'idle' | 'checking' | 'downloading' | 'ready' | 'latest' | 'error' | 'off'
  why?: UpdatesOffReason
  /** The version that is downloading or ready; with "install-failed", the version that failed to install. */
  next?: string
  percent?: number
  checkedAt?: number
  message?: string
  /** The cloud no longer accepts the running version. */
  required?: true
}

/** Requests fail until the application has started; it then sends the first status as an event. */
export interface ShellUpdates {
  status(): Promise<UpdateStatus>
  /** Resolves when the check is done. */
  check(): Promise<UpdateStatus>
  /** Restarts with the new version, if one is ready. */
  install(): void
  /** The page is uploading a file, which a restart would interrupt. The page repeats this until the upload ends. */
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
