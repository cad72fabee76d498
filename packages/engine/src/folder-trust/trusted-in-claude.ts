import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { fields } from '@pelmoria/contract'
import { checkoutOf, readJson } from '../core'
import { mainRootOf, projectKeys } from '../tool-servers'

/** Whether the repository itself lists the work tree. The work tree's own ".git" file could name any repository. */
const recordsWorktree = (main: string, checkout: string): boolean => {
  const records = path.join(main, '.git', 'worktrees')
  try {
    return readdirSync(records).some((id) => {
      const link = readFileSync(path.join(records, id, 'gitdir'), 'utf8').trim()
      return path.resolve(records, id, link) === path.join(checkout, '.git')
    })
  } catch {
    return false
  }
}

/**
 * Whether the person has marked the folder as trusted in the Claude program. The trust in a repository extends to a
 * work tree only if the repository lists it.
 */
export const trustedInClaude = (configFile: string, folder: string): boolean => {
  const projects = fields(fields(readJson(configFile)).projects)
  const checkout = checkoutOf(folder)
  const main = checkout && mainRootOf(checkout)
  const unprovenKeys = main && !recordsWorktree(main, checkout) ? projectKeys(main) : []
  return projectKeys(folder).some(
    (key) => !unprovenKeys.includes(key) && fields(projects[key]).hasTrustDialogAccepted === true,
  )
}
