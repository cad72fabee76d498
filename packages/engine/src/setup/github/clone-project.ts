/*
 * Checks the name and the target, clones into a temporary folder, moves the result into place and
 * cleans up on success and failure alike.
 */
import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import path from 'node:path'
import { makeTempFolder, removeTempFolder, renameFolder } from '../../core'
import type { Gh } from './gh'
import { isRepo } from './names'
import { GH_COPY } from './texts'

/** Clones a repository and returns its folder, which appears in the projects folder only when the clone is complete. */
export const cloneProject = async (
  gh: Pick<Gh, 'clone'>,
  repo: string,
  projectsFolder: string,
): Promise<string> => {
  if (!isRepo(repo)) throw new Error(GH_COPY.noAccess(null))
  // The owner is dropped: `kim/site` and `lee/site` both lead to `site`, so the second is refused.
  const folder = path.join(projectsFolder, path.posix.basename(repo))
  if (existsSync(folder)) throw new Error(GH_COPY.folderExists(folder))
  await mkdir(projectsFolder, { recursive: true })
  const unfinished = await makeTempFolder('.clone-', projectsFolder)
  try {
    // This child must not exist yet, since `Gh.clone` takes an existing destination as a sign that
    // missing access was not the cause.
    await gh.clone(repo, path.join(unfinished, 'clone'))
    await renameFolder(path.join(unfinished, 'clone'), folder)
  } finally {
    await removeTempFolder(unfinished)
  }
  return folder
}
