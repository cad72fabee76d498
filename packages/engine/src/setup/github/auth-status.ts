/** The logins of the GitHub program and the active one, from what "gh auth status" prints. */
export const parseAuthStatus = (output: string): { login: string | null; accounts: string[] } => {
  const accounts: string[] = []
  let active: string | undefined
  for (const line of output.split('\n')) {
    const login = /Logged in to \S+ (?:account|as) (\S+)/.exec(line)?.[1] // "as" before version 2.40, as in Debian 12
    if (login) accounts.push(login)
    else if (/Active account:\s*true/.test(line)) active = accounts.at(-1)
  }
  return { login: active ?? accounts[0] ?? null, accounts }
}
