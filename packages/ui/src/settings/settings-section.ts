import type { ComponentType } from 'react'
import type { Apps } from '../apps'
import type { ScreenProps } from '../routes/screen'

/** The props of every section. A section loads its own data, saves its own changes and shows its own errors. */
export type SectionProps = Pick<ScreenProps, 'client' | 'shell' | 'onRoute' | 'projects'>

/** One card of the settings. It is exported by its own file and listed in `sections.ts`. */
export interface SettingsSection {
  /** The same `id` as that of its `Section`. */
  id: string
  /** Its entry in the navigation column, if it has one. */
  link?: { label: string; icon: ComponentType<{ size?: number }> }
  /** Absent if the section is always shown. */
  isShown?: (place: Pick<SectionProps, 'shell'> & { apps: Apps }) => boolean
  /** Renders a `Section` or nothing. */
  body: ComponentType<SectionProps>
}

/** For sections that only the PC's own window has. */
export const atPc: SettingsSection['isShown'] = ({ shell }) => shell !== undefined

export const headingId = (sectionId: string) => `${sectionId}-title`

/** The project's name, or its id if it is not in the list. */
export const projectName = (projects: SectionProps['projects'], id: string) =>
  projects.find((project) => project.id === id)?.name ?? id
