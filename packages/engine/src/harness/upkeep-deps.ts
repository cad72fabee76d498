import type { FailedInstalls } from './failed-installs'
import type { Programs } from './programs'

/** What the upkeep of each tool works with. */
export interface UpkeepDeps {
  programs: Programs
  failures: FailedInstalls
  log(kind: string, detail: object): void
  /** Something that the settings screens show is different now. */
  changed(): void
}

/** Answers with the Claude program's path, and fails while there is none. */
export type FindClaude = () => string
