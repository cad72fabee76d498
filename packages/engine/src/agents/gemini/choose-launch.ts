import type { LaunchOutcome } from '../launch'
import type { GeminiLaunch } from '../providers/gemini-launch'
import { isAgySession } from './agy-session'

/**
 * Chooses the program for a conversation's next agent. The Antigravity CLI, `agy`, resumes its own sessions, but starts
 * new ones only in turns that never ask the person. Returns "agy-gated" if it is the only program and the turn may ask.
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
