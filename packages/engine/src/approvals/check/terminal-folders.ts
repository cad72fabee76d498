import { existsSync } from 'node:fs'
import type { SecretPaths } from './secret-paths'
import { ShellPaths } from './shell-paths'

/** The rules check a line once for each folder, so more would stall the engine. */
const MOST_FOLDERS = 32

/**
 * The folders in which a conversation's terminal may be. The system tells the current one, but not on Windows, and a
 * typed "cd" may not have run yet. So every folder that a typed line may enter remains a candidate.
 */
export class TerminalFolders {
  private readonly entered = new Set<string>()

  /**
   * Returns the folders in which the line may run, or null if they are too many. Then adds the folders that the line
   * may enter.
   */
  track(command: string, known: string[], cwd: string, secrets: SecretPaths): string[] | null {
    if (this.entered.size > MOST_FOLDERS) return null
    const starts = [...new Set([cwd, ...known, ...this.entered])]
    for (const start of starts) {
      for (const folder of new ShellPaths('Bash', { command, cwd: start }, cwd, secrets).visited) {
        if (folder !== start && folder !== cwd && existsSync(folder)) this.entered.add(folder)
      }
    }
    return starts
  }
}
