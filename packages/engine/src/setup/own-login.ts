import { accountEnv } from '../agents'
import type { Programs } from '../harness'

const CHECK_MS = 20_000

/** Whether the person's own login of the Claude program works; null when the program does not say. */
export const ownLoginWorks = async (
  programs: Programs,
  claudePath: string,
  configDir: string,
): Promise<boolean | null> => {
  const { stdout } = await programs.run(claudePath, ['auth', 'status'], {
    env: accountEnv(configDir),
    timeout: CHECK_MS,
  })
  const [, loggedIn] = /"loggedIn"\s*:\s*(true|false)/.exec(stdout) ?? []
  return loggedIn === undefined ? null : loggedIn === 'true'
}
