import { useStored } from './use-stored'

export type SidebarView = 'priority' | 'project'

const read = (text: string | null): SidebarView => (text === 'project' ? 'project' : 'priority')

/** How the projects are listed. */
export const useSidebarView = () => useStored('pelmoria.sidebar.view', read, String)
