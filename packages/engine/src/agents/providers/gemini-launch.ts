import { findInPath, isFile, launchOf, type ScriptRunner } from '../find-program'
import type { Launch, LaunchOutcome } from '../launch'

/** How to start a Gemini program. */
export interface GeminiLaunch extends Launch {
  /** "agy" is the Antigravity CLI. */
  kind: 'gemini' | 'agy'
}

/** Path of the program's script in "node_modules". */
const GEMINI_SCRIPT = ['@google', 'gemini-cli', 'bundle', 'gemini.js']

interface ProgramSearch extends ScriptRunner {
  findOnPath(name: string): string | null
}

/**
 * Finds the program, or the reason why there is none. `agy` does not ask before every change, so it is used only if the
 * caller allows it, and then first.
 */
export const resolveGeminiWhy = (
  search: ProgramSearch,
  { allowAgy }: { allowAgy: boolean },
): LaunchOutcome<GeminiLaunch> => {
  const agy = allowAgy && search.findOnPath('agy')
  if (agy) return { command: agy, args: [], kind: 'agy' }
  const gemini = search.findOnPath('gemini')
  if (!gemini) return 'not-installed'
  const launch = launchOf(search, gemini, GEMINI_SCRIPT)
  return typeof launch === 'string' ? launch : { ...launch, kind: 'gemini' }
}

/** How to start this PC's `gemini` program. */
export const geminiLaunch = (): LaunchOutcome<GeminiLaunch> =>
  resolveGeminiWhy(
    {
      platform: process.platform,
      exists: isFile,
      nodePath: () => process.execPath,
      findOnPath: (name) => findInPath(name),
    },
    { allowAgy: false },
  )
