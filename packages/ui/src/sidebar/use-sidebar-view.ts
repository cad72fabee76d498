import { useState } from 'react'

export type SidebarView = 'priority' | 'project'

const STORED = 'pelmoria.sidebar.view'

/** How the projects are listed, kept for the next start where the page may store things. */
export const useSidebarView = () => {
  const [view, setView] = useState<SidebarView>(read)
  const choose = (next: SidebarView) => {
    setView(next)
    try {
      localStorage.setItem(STORED, next)
    } catch {
      // Then the choice lives as long as the page.
    }
  }
  return [view, choose] as const
}

const read = (): SidebarView => {
  try {
    return localStorage.getItem(STORED) === 'project' ? 'project' : 'priority'
  } catch {
    return 'priority'
  }
}
