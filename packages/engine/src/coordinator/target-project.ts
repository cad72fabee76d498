import type { Project } from '@pelmoria/contract'
import { PERSON } from '../approvals'
import { cut } from '../core'
import type { Conversation } from '../sessions'
import { COORDINATOR_COPY } from './texts'

export const PROJECT_REF_MAX = 1024

type Asker = Pick<Conversation, 'projectId' | 'origin' | 'ownerTagged'>
type Known = Pick<Project, 'id' | 'name' | 'dir'>

/** `name` is given only for another project than the coordinator's own. */
type Target = { id: string; name?: string } | { refusal: string }

/** Whether the person has tagged this project or computer in the current message. Only that gives access to it. */
export const taggedNow = ({ origin, ownerTagged }: Asker, tag: string): boolean =>
  origin === PERSON && ownerTagged.includes(tag)

const folderKey = (dir: string): string => dir.normalize('NFC').replace(/(?<=.)[/\\]+$/, '')
/** The form in which project names are compared. */
export const fold = (name: string): string => name.normalize('NFC').toLowerCase()

/** The project that the agent means by a name or a folder. */
export const targetOf = (
  asker: Asker & { projectId: string },
  given: unknown,
  projects: readonly Known[],
): Target => {
  const own = { id: asker.projectId }
  if (given === undefined || given === null || given === '') return own
  if (typeof given !== 'string' || given.length > PROJECT_REF_MAX) {
    return { refusal: COORDINATOR_COPY.noProject(cut(String(given), PROJECT_REF_MAX), []) }
  }
  const ref = given.trim()
  const byFolder = projects.filter(({ dir }) => folderKey(dir) === folderKey(ref))
  const found = byFolder.length > 0 ? byFolder : projects.filter(({ name }) => fold(name) === fold(ref))
  if (found.length === 0) {
    const names = projects.map(({ name }) => name)
    return { refusal: COORDINATOR_COPY.noProject(ref, names) }
  }
  const other = found.find(({ id }) => id !== own.id)
  if (!other) return own

  const [tagged, second] = found.filter(({ id }) => taggedNow(asker, id))
  if (second) return { refusal: COORDINATOR_COPY.sameName(ref) }
  if (!tagged) return { refusal: COORDINATOR_COPY.notNamed(other.name) }
  return tagged.id === own.id ? own : { id: tagged.id, name: tagged.name }
}
