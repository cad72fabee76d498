/*
 * Defines the two ways to list projects and remembers the chosen one through `useStored`.
 */
import { SIDEBAR_COPY } from './texts'
import { useStored } from './use-stored'

export const VIEWS = [
  ['priority', SIDEBAR_COPY.viewPriority],
  ['project', SIDEBAR_COPY.viewProject],
] as const

type SidebarView = (typeof VIEWS)[number][0]

/**
 * Missing or unknown text falls back to "priority". A view added to `VIEWS` needs a case here too,
 * or it would not survive a reload.
 */
const read = (text: string | null): SidebarView => (text === 'project' ? 'project' : 'priority')

/** How the projects are listed. */
export const useSidebarView = () => useStored('pelmoria.sidebar.view', read, String)
