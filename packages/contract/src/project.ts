export interface Project {
  id: string
  name: string
  dir: string
  createdAt: number
  starred: boolean
  urgent: boolean
}

export interface ProjectView {
  id: string
  name: string
  dir: string
  /** The folder no longer exists. */
  missing: boolean
  /** Latest activity of the project's conversations. */
  lastActiveAt: number | null
  starred: boolean
  urgent: boolean
}
