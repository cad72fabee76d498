import type { MeetingView, ProjectView } from '@pelmoria/contract'
import { fieldClass } from '../../kit'
import { useStored } from '../../sidebar/use-stored'
import { PROJECT_COPY } from '../texts'

const FILTER_KEY = 'pelmoria.meeting.projectFilter'

/** "all", "none" or a project's id. */
type Filter = string

export const inFilter = ({ projectId }: MeetingView, filter: Filter): boolean =>
  filter === 'all' || (projectId ?? 'none') === filter

/** False for meetings of an older engine, which have no `projectId`. */
export const hasProjectField = (meeting: MeetingView): boolean => meeting.projectId !== undefined

/** The stored filter applies only while it is one of the choices. New meetings are filed under `projectId`. */
export const useProjectFilter = (projects: ProjectView[], meetings: MeetingView[]) => {
  const [stored, setFilter] = useStored<Filter>(FILTER_KEY, (text) => text || 'all', String)
  const offered = projects.length > 0 && (meetings.length === 0 || meetings.some(hasProjectField))
  const projectId = offered ? projects.find(({ id }) => id === stored)?.id : undefined
  const filter = projectId ?? (offered && stored === 'none' ? 'none' : 'all')
  return { offered, filter, setFilter, projectId }
}

export const ProjectOptions = ({ projects }: { projects: ProjectView[] }) =>
  projects.map(({ id, name }) => (
    <option key={id} value={id}>
      {name}
    </option>
  ))

type Props = { projects: ProjectView[]; filter: Filter; onChange: (filter: Filter) => void }

export const ProjectFilter = ({ projects, filter, onChange }: Props) => (
  <select
    aria-label={PROJECT_COPY.filter}
    value={filter}
    onChange={({ target }) => onChange(target.value)}
    className={fieldClass()}
  >
    <option value="all">{PROJECT_COPY.all}</option>
    <ProjectOptions projects={projects} />
    <option value="none">{PROJECT_COPY.none}</option>
  </select>
)
