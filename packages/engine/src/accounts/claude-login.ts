import { existsSync } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { loginEnvironment } from '../agents'
import { makeTempFolder, removeTempFolder } from '../core'
import { moveKeychainToFile, type System, thisSystem } from './keychain'
import { CREDENTIALS_FILE } from './login-token'

const LOGIN_MS = 10 * 60_000
const REFRESH_MS = 60_000
const SHOWN_ERROR = 200

interface ProgramDeps {
  claudePath: string
  /** Ends the program early. */
  signal?: AbortSignal
  system?: System
}

/** Lets the person sign in with another account. Resolves with a temporary folder that holds the login. */
export const loginNewAccount = async ({
  claudePath,
  signal,
  system = thisSystem,
}: ProgramDeps): Promise<string> => {
  // The program names its keychain item after the folder's real path.
  const folder = await realpath(await makeTempFolder('pelmoria-login-'))
  const file = join(folder, CREDENTIALS_FILE)
  try {
    const { code, stderr } = await system.run(claudePath, ['auth', 'login', '--claudeai'], {
      cwd: folder,
      env: { ...loginEnvironment(folder), CLAUDE_CONFIG_DIR: folder },
      // Standard input stays open: the program may wait for an answer, and must not read an end of file.
      stdio: ['pipe', 'pipe', 'pipe'],
      timeout: LOGIN_MS,
      alone: true, // The person may go on using the browser that the program has opened.
      signal,
    })
    if (code === 0 && !existsSync(file)) await moveKeychainToFile(folder, file, system)
    if (code !== 0 || !existsSync(file)) {
      const why = stderr.trim().slice(0, SHOWN_ERROR)
      throw new Error(`claude login did not finish${why && `: ${why}`}`)
    }
    return folder
  } catch (error) {
    await removeTempFolder(folder)
    throw error
  }
}

/** Renews an expired login by running the Claude program, which does that at every start. */
export const refreshLogin = async (
  accountDir: string,
  { claudePath, signal, system = thisSystem }: ProgramDeps,
): Promise<void> => {
  const args = ['-p', '/usage', '--output-format', 'json', '--no-session-persistence']
  const { code, stderr } = await system.run(
    claudePath,
    [...args, '--setting-sources', 'project', '--strict-mcp-config'],
    {
      cwd: tmpdir(),
      env: loginEnvironment(accountDir),
      timeout: REFRESH_MS,
      signal,
    },
  )
  if (code !== 0) throw new Error(`claude exited ${code}: ${stderr.trim().slice(0, SHOWN_ERROR)}`)
}
