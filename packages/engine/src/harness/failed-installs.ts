import type { Clock, Settings } from '../core'

const INSTALL_RETRY_MS = 24 * 3600_000

/** Remembers which tools could not be installed, so that automatic installs try them again only after a day. */
export class FailedInstalls {
  constructor(
    private readonly settings: Settings,
    private readonly clock: Clock,
  ) {}

  failedRecently(tool: string): boolean {
    const failedAt = Number(this.settings.get(key(tool)))
    return this.clock.now() - failedAt < INSTALL_RETRY_MS
  }

  noteInstall(tool: string, ok: boolean): void {
    if (ok) this.settings.delete(key(tool))
    else this.settings.set(key(tool), String(this.clock.now()))
  }
}

const key = (tool: string): string => `harness_install_failed.${tool}`
