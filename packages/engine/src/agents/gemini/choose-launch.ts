import type { LaunchOutcome } from '../launch'
import type { GeminiLaunch } from '../providers/gemini-launch'
import { isAgySession } from './agy-session'

/**
 * The program for a conversation's next agent. `agy` takes up its own sessions, and begins new ones only in a turn that
 * asks nothing; "agy-gated" when it is the only program and the turn does ask.
 */
export const chooseGeminiLaunch = (
  resume: string | undefined,
  unaskedTurn: boolean,
  agy: GeminiLaunch | undefined,
  gemini: () => LaunchOutcome<GeminiLaunch>,
): LaunchOutcome<GeminiLaunch> | 'agy-gated' => {
  if (agy && (resume ? isAgySession(resume) : unaskedTurn)) return agy
  const launch = gemini()
  return launch === 'not-installed' && agy && !resume ? 'agy-gated' : launch
}
