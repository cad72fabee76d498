import { fields, text } from '@pelmoria/contract'
import { Stopped, TimedOut } from '../../core'
import { PROVIDER_COPY } from '../providers/texts'
import { INTERNAL_ERROR, ProgramGone, RpcError } from '../rpc'
import { type StartFailure, StartRefused } from '../start-failure'
import { geminiAutoAllow } from './auto-allow'
import { isSignedOut, SessionGone, type SessionStart } from './open-session'
import { variable } from './settings-files'
import { folderSettings, otherAuthType } from './sign-in'
import { ACP_COPY } from './texts'

export const startFailure = (error: unknown, start: SessionStart): StartFailure => {
  if (error instanceof Stopped) return { text: ACP_COPY.stoppedStarting }
  if (error instanceof StartRefused) return { text: error.message }
  if (isGone(error, start)) return { text: '', transcriptGone: true }
  // If the program cannot read its settings, it ends before we could check them, so check them now.
  const refusal =
    error instanceof ProgramGone && start.kind === 'gemini' ? geminiAutoAllow(start.env, start.cwd) : null
  return { text: refusal ?? ACP_COPY.startFailed(failureReason(error, start)) }
}

// Gemini up to 0.61 reports the second message when the folder has no stored session at all.
const UNKNOWN_SESSION = /invalid session identifier|no previous sessions found for this project/i

const isGone = (error: unknown, { kind, resume }: SessionStart): boolean => {
  if (error instanceof SessionGone) return true
  if (!resume || !(error instanceof RpcError)) return false
  if (kind === 'agy' && error.code === -32002) return true // its code for an unknown session
  return error.code === INTERNAL_ERROR && UNKNOWN_SESSION.test(String(fields(error.data).details))
}

const failureReason = (error: unknown, start: SessionStart): string => {
  const { startFailure: code } = start.agent
  if (code) return ACP_COPY.notRun(code)
  if (error instanceof TimedOut) return ACP_COPY.noAnswer
  if (error instanceof ProgramGone) return ACP_COPY.ended
  if (isSignedOut(error)) return signedOut(start)
  const { message, data } = error as RpcError
  return text(fields(data).details) ?? message
}

/** The message for a person who is not signed in. */
const signedOut = ({ kind, env, cwd }: SessionStart): string => {
  if (kind === 'agy') return PROVIDER_COPY.agyLogin
  const other =
    variable(env, 'GEMINI_API_KEY') && otherAuthType(env, process.platform, folderSettings(env, cwd))
  return other ? PROVIDER_COPY.geminiOtherAuth(other.file, other.type) : PROVIDER_COPY.geminiLogin
}
