import { UI } from '../texts'
import { useStored } from './use-stored'

export const VIEWS = [
  ['priority', UI.viewPriority],
  ['project', UI.viewProject],
] as const

type SidebarView = (typeof VIEWS)[number][0]

const read = (text: string | null): SidebarView => (text === 'project' ? 'project' : 'priority')

/** How the projects are listed. */
export const useSidebarView = () => useStored('pelmoria.sidebar.view', read, String)
