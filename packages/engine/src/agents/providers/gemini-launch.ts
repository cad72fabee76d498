import { findInPath, isFile, launchOf, type ScriptRunner } from '../find-program'
import type { Launch, LaunchOutcome } from '../launch'

/** How a program that speaks for Gemini is started. */
export interface GeminiLaunch extends Launch {
  kind: 'gemini' | 'agy'
}

/** The program's script in an npm install, below "node_modules". */
const GEMINI_SCRIPT = ['@google', 'gemini-cli', 'bundle', 'gemini.js']

interface ProgramSearch extends ScriptRunner {
  findOnPath(name: string): string | null
}

/** `agy` goes first where the caller allows it: it does not ask before every change. */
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

/** The `gemini` program of this PC. */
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
