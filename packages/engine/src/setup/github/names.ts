/** Owner and repository names come from outside, and become part of commands and paths. So their form is checked. */
const OWNER = '[A-Za-z0-9_][A-Za-z0-9_-]*'
const REPO = new RegExp(`^${OWNER}/(?!\\.\\.?$)[A-Za-z0-9._-]+$`)

/** Whether the value has the form of a GitHub user or organisation name. */
export const isOwner = (owner: unknown): owner is string =>
  typeof owner === 'string' && new RegExp(`^${OWNER}$`).test(owner)

/** Whether the value is a text of the form "owner/name". */
export const isRepo = (repo: unknown): repo is string => typeof repo === 'string' && REPO.test(repo)

/** The repository in the address of a remote, or null when that is on another host. */
export const githubSlug = (address: string, host: string): string | null => {
  const escaped = host.replaceAll('.', '\\.')
  const slug = new RegExp(`(?:^|[/@.])${escaped}[:/]([^/\\s]+/[^/\\s]+?)(?:\\.git)?/?$`)
  const repo = slug.exec(address.trim())?.[1]
  return isRepo(repo) ? repo : null
}
