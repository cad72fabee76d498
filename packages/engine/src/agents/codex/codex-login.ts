/*
 * Runs the sign-in as a separate process and answers once it has started, not once the person is
 * done. The end is told later through `onEnd`, whatever the exit code.
 */
import { once } from 'node:events'
import { tmpdir } from 'node:os'
import { type Start, spawnProcess } from '../../process'
import type { LaunchOutcome } from '../launch'
import { PROVIDER_COPY } from '../providers/texts'
import { codexSpawnEnv } from './codex-env'
import { CODEX_COPY } from './texts'

/** Starts Codex's own sign-in. It opens the browser for the person, and the program exits when they are done. */
export const startCodexLogin = async (
  launch: LaunchOutcome,
  onEnd: () => void,
  start?: Start,
): Promise<{ ok: boolean; message: string }> => {
  if (launch === 'not-installed') return { ok: false, message: CODEX_COPY.notInstalled }
  if (launch === 'no-node') return { ok: false, message: PROVIDER_COPY.noNode }
  try {
    const { command, args } = launch
    const options = { cwd: tmpdir(), env: codexSpawnEnv(launch), stdio: 'ignore' } as const
    const login = spawnProcess(command, [...args, 'login'], options, start)
    // A sign-in that is still open must not keep the engine's process alive.
    login.unref()
    login.once('exit', onEnd)
    // A program that cannot be started emits 'error', which rejects this wait and leads to the
    // `catch`.
    await once(login, 'spawn')
    return { ok: true, message: CODEX_COPY.loginStarted }
  } catch {
    return { ok: false, message: CODEX_COPY.loginFailed }
  }
}
