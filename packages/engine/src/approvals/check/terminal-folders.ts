import { existsSync } from 'node:fs'
import type { SecretPaths } from './secret-paths'
import { ShellPaths } from './shell-paths'

/** A line is judged once for each folder, which must not stall the engine. */
const MOST_FOLDERS = 32

/**
 * The folders in which a conversation's terminal may be. The system tells where it is now, but not on Windows, and a
 * "cd" that was typed may not have run yet. So every folder that a typed line may enter stays a candidate.
 */
export class TerminalFolders {
  private readonly entered = new Set<string>()

  /** Gives the folders in which the line may begin, or null when they are too many, and notes those that it may enter. */
  follow(command: string, known: string[], cwd: string, secrets: SecretPaths): string[] | null {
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
