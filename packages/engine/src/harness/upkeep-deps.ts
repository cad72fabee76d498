import type { FailedInstalls } from './failed-installs'
import type { Programs } from './programs'

export interface UpkeepDeps {
  programs: Programs
  failures: FailedInstalls
  log(kind: string, detail: object): void
  /** Called when something has changed that the settings screens show. */
  changed(): void
}

/** Returns the Claude program's path; throws when there is none. */
export type FindClaude = () => string
