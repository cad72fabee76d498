import { tmpdir } from 'node:os'
import { fields, type ProviderReadiness, type ProviderState } from '@pelmoria/contract'
import { bounded } from '../../core'
import type { Start } from '../../process'
import { CODEX_GATE_COPY, sandboxGate } from '../gates'
import type { GateRefusal, LaunchOutcome } from '../launch'
import { versionOfEnded } from '../printed-version'
import { PROVIDER_COPY } from '../providers/texts'
import { ProgramGone, startProgram } from '../rpc'
import type { Environment } from '../search-path'
import { codexSpawnEnv } from './codex-env'
import { skipCodex } from './codex-launch'
import { CLIENT_INFO } from './open-thread'
import { CODEX_COPY } from './texts'
import { codexVersion, versionGate } from './version-gate'

const STEP_MS = 4000

export interface CodexProbeDeps {
  launch(): LaunchOutcome
  /** Checks whether the team network's daemon lets an agent with this environment run. */
  daemon(env: Environment): Promise<GateRefusal | null>
  /** Time limit for each request; 4 seconds by default. */
  stepMs?: number
  start?: Start
  platform?: NodeJS.Platform
}

type Ask = (method: string, params?: unknown) => Promise<unknown>

/** Checks whether Codex can be used on this PC. If the program found does not run, another one is tried. */
export const probeCodex = async (deps: CodexProbeDeps, stopped: AbortSignal): Promise<ProviderState> => {
  const launch = deps.launch()
  try {
    return await probe(launch, deps, stopped)
  } catch (failure) {
    if (typeof launch === 'string' || !(failure instanceof ProgramGone)) throw failure
    skipCodex(launch.command)
    const other = deps.launch()
    if (typeof other === 'string' || other.command === launch.command) throw failure
    return probe(other, deps, stopped)
  }
}

const probe = async (
  launch: LaunchOutcome,
  { daemon, stepMs = STEP_MS, start, platform = process.platform }: CodexProbeDeps,
  stopped: AbortSignal,
): Promise<ProviderState> => {
  const missing = (note: string): ProviderState => ({ id: 'codex', state: 'missing', version: null, note })
  if (launch === 'not-installed') return missing(CODEX_COPY.notInstalled)
  if (launch === 'no-node') return missing(PROVIDER_COPY.noNode)

  const env = codexSpawnEnv(launch)
  const codex = startProgram(
    { ...launch, args: [...launch.args, 'app-server'] },
    { cwd: tmpdir(), env },
    start,
  )
  const ask: Ask = (method, params) => bounded(codex.request(method, params), { signal: stopped, ms: stepMs })
  try {
    const initialized = ask('initialize', { clientInfo: CLIENT_INFO, capabilities: null })
    const { userAgent } = fields(
      // A program without an app server exits. The version that it prints shows whether it is too old.
      await initialized.catch(async (failure) => {
        const signal = AbortSignal.any([stopped, AbortSignal.timeout(stepMs)])
        const version = await versionOfEnded(failure, launch, { env, signal, cwd: tmpdir() })
        if (version === null || !versionGate(`codex/${version}`)) throw failure
        return { userAgent: `codex/${version}` }
      }),
    )
    codex.notify('initialized')
    const providerState = (state: ProviderReadiness, note: string | null): ProviderState => ({
      id: 'codex',
      state,
      version: codexVersion(userAgent),
      note,
    })
    const old = versionGate(userAgent)
    if (old) return providerState(old.state, old.note)
    const signedIn = await isSignedIn(ask)
    if (signedIn === false) return providerState('login', PROVIDER_COPY.needLogin('Codex'))
    const outdated = (): GateRefusal => ({ state: 'old', note: CODEX_GATE_COPY.restart })
    const refusal =
      (await bounded(daemon(env), { signal: stopped }).catch(outdated)) ?? (await sandboxGate(ask, platform))
    if (refusal) return providerState(refusal.state, refusal.note)
    if (signedIn === undefined) return providerState('unknown', null)
    return providerState('ready', platform === 'win32' ? null : CODEX_COPY.reads)
  } finally {
    codex.end()
    await codex.closed // until then Codex may still write into its folder
  }
}

/** Whether the person is signed in; undefined if Codex does not tell. */
const isSignedIn = async (ask: Ask): Promise<boolean | undefined> => {
  const answer = fields(await ask('account/read', {}).catch(() => null))
  return 'account' in answer ? answer.account !== null : undefined
}
