import { type Fields, fields, text } from '@pelmoria/contract'
import { bounded, type Clock, sleep } from '../../core'
import type { AgentChildOptions } from '../agent'
import { askFolderGate, type FolderGate, geminiVersionGate } from '../gates'
import type { GeminiLaunch } from '../providers/gemini-launch'
import { PROVIDER_COPY } from '../providers/texts'
import { INTERNAL_ERROR, ProgramGone, RpcError, type RpcProgram } from '../rpc'
import type { Environment } from '../search-path'
import { StartRefused } from '../start-failure'
import { isAtLeast } from '../versions'
import { isAgySession, programSessionId } from './agy-session'
import { geminiAutoAllow } from './auto-allow'
import { configDefault } from './config-options'
import type { FreshSessions } from './fresh-sessions'
import { ACP_CLIENT, acpGatewayServers, rejectOnLoginRequest, SIGNED_OUT } from './program'
import { folderSettings, mayAuthenticateWithKey, otherAuthType } from './sign-in'
import { ACP_COPY } from './texts'

/**
 * From this version on a session can be resumed at any time. Older programs damage one that is resumed too soon, and
 * keep sending its history after they have answered.
 */
const SAFE_RESUME_VERSION = '0.72.0'
const REPLAY_QUIET_MS = 300
const REPLAY_MAX_MS = 3000

/** The stored session cannot be resumed. */
export class SessionGone extends Error {}

export interface SessionStart extends Pick<AgentChildOptions, 'cwd' | 'resume' | 'gateway'> {
  agent: RpcProgram
  kind: GeminiLaunch['kind']
  /** The program's environment. */
  env: Environment
  /** Whether the key in the environment comes from the vault. */
  keyFromVault?: true
  /** Returns the reason why the program must not work in this folder, or null. */
  gate?: FolderGate
  /** Time limit for each request that the program can answer at once. */
  stepMs: number
  clock: Clock
  fresh: FreshSessions
  /**
   * When the agent last sent a report. A resumed session first replays its history, which is over once no report has
   * come for a moment.
   */
  lastReportAt(): number
  showNote(text: string): void
  signal: AbortSignal
}

export interface AcpSession {
  id: string
  takesImages: boolean
  /** The response to the request that opened the session. */
  opened: Fields
}

/**
 * Starts a new session, or resumes the conversation's stored one. Throws if the program would not ask the person for
 * approval.
 */
export const openSession = async (start: SessionStart): Promise<AcpSession> => {
  const { kind, env, cwd, resume, gate, signal, clock, fresh } = start
  const isGemini = kind === 'gemini'
  const otherLogin =
    isGemini && start.keyFromVault && otherAuthType(env, process.platform, folderSettings(env, cwd))
  if (otherLogin) throw new StartRefused(PROVIDER_COPY.geminiOtherAuth(otherLogin.file, otherLogin.type))
  if (isGemini && isAgySession(resume)) throw new SessionGone()

  const { agentCapabilities, agentInfo } = await Promise.race([
    request(start, 'initialize', ACP_CLIENT),
    rejectOnLoginRequest(start.agent),
  ])
  const refusal =
    (isGemini && geminiVersionGate(agentInfo)) ||
    (gate && (await askFolderGate(gate, cwd, signal, ACP_COPY.gateFailed)))
  if (refusal) throw new StartRefused(refusal.note)
  const autoAllow = isGemini ? geminiAutoAllow(env, cwd) : null
  if (autoAllow !== null) throw new StartRefused(autoAllow)

  const stored = resume && programSessionId(resume)
  const resumesSafely = isGemini && isAtLeast(text(fields(agentInfo).version), SAFE_RESUME_VERSION) === true
  const opened = await (stored
    ? reopen(start, stored, resumesSafely)
    : request(start, 'session/new', sessionParams(start)))
  const id = stored || text(opened.sessionId)
  if (!id) throw new RpcError(INTERNAL_ERROR, 'no session id')
  if (!stored) fresh.recordStart(id, clock.now())
  const asksBeforeChanges = isGemini || configDefault(opened.configOptions)
  if (fields(opened.modes).currentModeId !== 'default' || !asksBeforeChanges)
    throw new StartRefused(ACP_COPY.policy)
  return { id, takesImages: fields(fields(agentCapabilities).promptCapabilities).image === true, opened }
}

const request = async (
  { agent, signal, stepMs }: SessionStart,
  method: string,
  params: object,
): Promise<Fields> => fields(await bounded(agent.request(method, params), { signal, ms: stepMs }))

const sessionParams = ({ cwd, gateway }: SessionStart) => ({ cwd, mcpServers: acpGatewayServers(gateway) })

/** Resumes a stored session. Older programs damage one that is resumed within the minute of its creation, so wait. */
const reopen = async (start: SessionStart, sessionId: string, resumesSafely: boolean): Promise<Fields> => {
  const { kind, env, cwd, clock, fresh, showNote } = start
  const waitMs = resumesSafely ? 0 : fresh.waitMs(sessionId, clock.now())
  if (waitMs > 0) {
    showNote(ACP_COPY.reopening)
    await sleep(waitMs, start)
  }
  const load = () => request(start, 'session/load', { sessionId, ...sessionParams(start) })
  const opened = await load().catch(async (error: unknown) => {
    if (!isSignedOut(error) || kind !== 'gemini' || !mayAuthenticateWithKey(env, cwd)) throw error
    // The versions 0.59 to 0.72 require this for stored sessions only.
    await request(start, 'authenticate', { methodId: 'gemini-api-key' })
    return load()
  })
  if (!resumesSafely) await waitForReplay(start)
  return opened
}

/** Whether the program reports that nobody is signed in. `ProgramGone` has the same error code. */
export const isSignedOut = (error: unknown): boolean =>
  error instanceof RpcError && error.code === SIGNED_OUT && !(error instanceof ProgramGone)

/** Waits until a resumed session has sent nothing for a moment. Its history must not count as part of the next turn. */
const waitForReplay = async (start: SessionStart): Promise<void> => {
  const { clock, lastReportAt } = start
  const opened = clock.now()
  for (;;) {
    const quietFrom = Math.max(opened, lastReportAt())
    const rest = Math.min(quietFrom + REPLAY_QUIET_MS, opened + REPLAY_MAX_MS) - clock.now()
    if (rest <= 0) return
    await sleep(rest, start)
  }
}
