import { isDeepStrictEqual } from 'node:util'
import type { RunUse } from '@pelmoria/contract'
import { type Core, sha256 } from '../../core'
import type { Conversation } from '../../sessions'
import { toolText } from '../../tool-servers'
import type { RunDecision } from '../gate/vault-decisions'
import { sameUse } from '../grant-rules'
import { findPlace, type ResolvedRun, type RunPlace, resolveRun } from '../run/resolve-run'
import { itemNames, runKey } from '../run/run-input'
import { type RunRequest, type RunResult, runWithSecrets } from '../run/run-with-secrets'
import { RUN_COPY } from '../run/texts'
import { verifiedCopy } from '../run-copy'
import { runUseFor } from '../run-use'
import type { ScannerCache } from '../scan/scanner-cache'
import { RUN_GRANT_COPY } from '../texts'
import type { VaultStore } from '../vault-store'

const DEFAULT_TIMEOUT_S = 900

export type RunCaller = Pick<Conversation, 'key' | 'cwd' | 'title'>

interface RunDeps extends Pick<Core, 'clock' | 'log'> {
  store: VaultStore
  scanners: Pick<ScannerCache, 'scannerOf'>
  /** Returns and removes the gate's decision about the conversation's call. `key` is the call's `runKey`. */
  takeRun(sessionKey: string, key: string): RunDecision | null
}

interface Launch extends Pick<RunRequest, 'program' | 'args' | 'cwd' | 'beforeStart'> {
  /** Removes the copy of the script, if there is one. */
  remove?(): void
}

type Answer = ReturnType<typeof toolText>

/** Handles the calls of `secret_run` and owns the programs that they start. */
export class SecretRuns {
  private readonly running = new Map<AbortController, Promise<Answer>>()

  constructor(private readonly deps: RunDeps) {}

  async run(caller: RunCaller, input: unknown, cancel: AbortSignal): Promise<Answer> {
    const stopper = new AbortController()
    const answer = this.execute(caller, input, AbortSignal.any([cancel, stopper.signal]))
    this.running.set(stopper, answer)
    return answer.finally(() => this.running.delete(stopper))
  }

  /**
   * Each program runs in its own process group, so it would otherwise continue after the engine's end and still have
   * the secrets.
   */
  async stop(): Promise<void> {
    for (const stopper of this.running.keys()) stopper.abort()
    await Promise.allSettled(this.running.values())
  }

  private async execute(caller: RunCaller, input: unknown, signal: AbortSignal): Promise<Answer> {
    const { store, scanners, takeRun, clock, log } = this.deps
    // Use up the decision even if the call cannot run, or it would apply to the next call with the same input.
    const decision = takeRun(caller.key, runKey(input))
    const run = resolveRun(store, input, caller.cwd)
    if (typeof run === 'string') return toolText(run, true)
    if (!decision) return toolText(RUN_GRANT_COPY.undecided, true)
    const { argv, env, timeoutSec = DEFAULT_TIMEOUT_S } = run.input
    const launch =
      decision.how === 'grant'
        ? await this.grantedLaunch(run, decision.use, caller.cwd)
        : cardLaunch(run, decision.place, caller.cwd)
    if (typeof launch === 'string') return toolText(launch, true)

    const { how } = decision
    const names = itemNames(env)
    const grants = decision.how === 'grant' ? decision.grants : undefined
    store.markUsed(names, { sessionKey: caller.key, title: caller.title ?? '', how })
    for (const { name, id } of grants ?? []) store.noteGrantUse(name, id)

    const request: RunRequest = {
      ...launch,
      fields: run.fields,
      scanFor: store.secretValues() ?? [],
      scannerOf: (values) => scanners.scannerOf(values),
      tmpRoot: store.tmpDir,
      timeoutSec,
      signal,
    }
    const result = await runWithSecrets(request, clock).finally(launch.remove)
    log('secret.used', caller.key, {
      names,
      fields: env,
      how,
      grants: grants?.map(({ id }) => id),
      tool: 'secret_run',
      argv0: run.place.program,
      argvSha256: sha256(Buffer.from(JSON.stringify(argv))),
      exit: result.exit,
    })
    return toolText(answerOf(result, timeoutSec))
  }

  /**
   * Prepares a run that a grant allows. Starts a verified copy, since the grant covers only the exact script. Returns a
   * text with the reason if the run is refused.
   */
  private async grantedLaunch(run: ResolvedRun, use: RunUse, base: string): Promise<Launch | string> {
    const now = await runUseFor(run.input, base)
    if ('why' in now || !sameUse(now.use, use)) return RUN_GRANT_COPY.changed
    try {
      const { path, remove } = await verifiedCopy(use, this.deps.store.tmpDir)
      return { program: use.interpreter, args: [path, ...use.args], cwd: use.at.cwd, remove }
    } catch (error) {
      return (error as Error).message
    }
  }
}

/**
 * Prepares a run that the person has allowed on a card. Refuses if the program or folder on the card has changed since.
 */
const cardLaunch = ({ input, place }: ResolvedRun, agreed: RunPlace, base: string): Launch | string => {
  if (!isDeepStrictEqual(place, agreed)) return RUN_GRANT_COPY.moved
  return {
    // Not the real path: Python finds its virtual environment, and busybox its command, by the path of the link.
    program: place.program,
    args: input.argv.slice(1),
    cwd: place.realFolder,
    beforeStart: () => {
      if (!isDeepStrictEqual(findPlace(input, base), agreed)) throw new Error(RUN_GRANT_COPY.moved)
    },
  }
}

const answerOf = ({ exit, signal, redacted, stdout, stderr, timedOut }: RunResult, seconds: number): string =>
  [
    redacted > 0 && RUN_COPY.redacted,
    timedOut && RUN_COPY.timedOut(seconds),
    JSON.stringify({ exit, signal, redacted, stdout, stderr }),
  ]
    .filter(Boolean)
    .join('\n')
