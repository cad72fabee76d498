import { mkdir, rm } from 'node:fs/promises'
import { fields, text } from '@pelmoria/contract'
import { bounded } from '../../core'
import type { Start } from '../../process'
import { geminiVersionGate } from '../gates'
import { agyModels } from '../gemini/config-options'
import { isSignedOut } from '../gemini/open-session'
import { ACP_CLIENT, acpArgs, rejectOnLoginRequest } from '../gemini/program'
import { variable } from '../gemini/settings-files'
import { clearingStaleLock } from '../gemini/stale-lock'
import type { GateRefusal } from '../launch'
import { versionOfEnded } from '../printed-version'
import { startProgram } from '../rpc'
import type { Environment } from '../search-path'
import type { GeminiLaunch } from './gemini-launch'
import { apiModels, cliModels, type Models, newerApiModels } from './gemini-models'

const ANSWER_MS = 9000
const EXIT_MS = 3000

export interface AskGeminiDeps {
  /** The address of the Gemini API. */
  api: string
  /** The folder in which the program is started. It is created for that and removed afterwards. */
  dir: string
  /** Time limit for all requests together; 9 seconds by default. */
  answerMs?: number
  start?: Start
}

/** What the program reports about itself. */
interface GeminiAnswers {
  version: string | null
  /** Set if the program is too old. */
  refusal: GateRefusal | null
  /** Undefined if the program did not report it. */
  signedIn?: boolean
  models: Models
}

/** Starts the program, asks for its version, login and models, and ends it again. */
export const askGemini = async (
  launch: GeminiLaunch,
  env: Environment,
  { api, dir, answerMs = ANSWER_MS, start }: AskGeminiDeps,
  stopped: AbortSignal,
): Promise<GeminiAnswers> => {
  stopped.throwIfAborted()
  const isGemini = launch.kind === 'gemini'
  const done = new AbortController()
  const signal = AbortSignal.any([stopped, done.signal, AbortSignal.timeout(answerMs)])
  const apiKey = isGemini && variable(env, 'GEMINI_API_KEY')
  const apiList = apiKey ? apiModels(api, apiKey, signal) : null

  await remove(dir)
  await mkdir(dir, { mode: 0o700 })
  const args = [...launch.args, ...acpArgs(launch.kind, [])]
  const program = startProgram({ ...launch, args }, { cwd: dir, env }, start)
  const request = async (method: string, params: object) =>
    fields(await clearingStaleLock(env, bounded(program.request(method, params), { signal })))
  try {
    const greeting = Promise.race([request('initialize', ACP_CLIENT), rejectOnLoginRequest(program)])
    const { agentInfo } = await greeting.catch(async (failure) => {
      const version = isGemini ? await versionOfEnded(failure, launch, { env, signal, cwd: dir }) : null
      if (version === null || !geminiVersionGate({ version })) throw failure
      return { agentInfo: { version } }
    })
    const about = {
      version: text(fields(agentInfo).version) ?? null,
      refusal: isGemini ? geminiVersionGate(agentInfo) : null,
      models: [],
    }
    if (about.refusal) return about
    try {
      const { models, configOptions } = await request('session/new', { cwd: dir, mcpServers: [] })
      if (!isGemini) return { ...about, signedIn: true, models: agyModels(configOptions).options }
      const offered = cliModels(models)
      return { ...about, signedIn: true, models: [...newerApiModels(offered, await apiList), ...offered] }
    } catch (error) {
      return isSignedOut(error) ? { ...about, signedIn: false } : about
    }
  } catch (failure) {
    if (!isSignedOut(failure)) throw failure
    return { version: null, refusal: null, signedIn: false, models: [] }
  } finally {
    done.abort()
    program.end()
    // The system may need a moment to end a killed program.
    await bounded(program.closed, { ms: EXIT_MS }).catch(() => {})
    await remove(dir).catch(() => {}) // the next call tries again
  }
}

/** Retries, since Windows keeps the files of a program locked for a moment after its end. */
const remove = (dir: string): Promise<void> =>
  rm(dir, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
