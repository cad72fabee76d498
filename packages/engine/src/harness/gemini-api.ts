/*
 * Reads, sets and clears the key by running the program and interpreting its exit code and output.
 * A blank key is refused before anything runs. Both kinds of change end in `outcomeOf`, which logs
 * the exit code, signals the change and builds the message for the person.
 */
import { fields, type Outcome, parseJson } from '@pelmoria/contract'
import { bareKey } from '../core'
import type { RunResult } from '../process'
import { lastLine } from './programs'
import { HARNESS_COPY } from './texts'
import type { UpkeepDeps } from './upkeep-deps'

const PROGRAM = 'gemini-api'

/**
 * Manages the API key of the outside program that makes pictures, speech and video. Only that program stores the key.
 */
export class GeminiApi {
  constructor(private readonly deps: UpkeepDeps) {}

  /** Whether the program has a key, and whether that comes from the environment. */
  async geminiKey(): Promise<{ keySet: boolean; fromEnv: boolean }> {
    const { code, stdout } = await this.deps.programs.run(PROGRAM, ['whoami', '--output-format', 'json'])
    // A failed run counts as having no credentials, so both answers become false.
    const credentials = code === 0 ? fields(fields(parseJson(stdout)).credentials) : {}
    const source = (credential: unknown) => fields(credential).source
    return {
      keySet: Object.values(credentials).some((one) => source(one) && source(one) !== 'unset'),
      fromEnv: source(credentials['api-key']) === 'env',
    }
  }

  async setGeminiKey(given: string): Promise<Outcome> {
    const key = bareKey(given)
    if (key === '') return { ok: false, message: HARNESS_COPY.geminiEmpty }
    const run = await this.deps.programs.run(PROGRAM, ['configure', '--api-key', key])
    // The program may repeat the key in its error, so it is cut out of the message. This needs the
    // check for an empty key above: replacing '' in "ab" would give "…a…b…".
    return this.outcomeOf(run, true, (why) => why.replaceAll(key, '…'))
  }

  async clearGeminiKey(): Promise<Outcome> {
    return this.outcomeOf(await this.deps.programs.run(PROGRAM, ['auth', 'logout']), false)
  }

  private outcomeOf(
    { code, stdout, stderr }: RunResult,
    set: boolean,
    redact = (why: string) => why,
  ): Outcome {
    // Logs whether a key was set or cleared and the exit code, but not the key or the program's
    // output.
    this.deps.log('harness.geminiKey', { set, code })
    this.deps.changed()
    if (code === 0) return { ok: true, message: set ? HARNESS_COPY.geminiSaved : HARNESS_COPY.geminiCleared }
    // Prefers the last line of stderr, and falls back to stdout when that is empty.
    return { ok: false, message: HARNESS_COPY.geminiFailed(redact(lastLine(stderr) || lastLine(stdout))) }
  }
}
