import type { ComponentType } from 'react'
import type { Apps } from '../apps'
import type { ScreenProps } from '../routes/screen'

/** What every section gets. A section loads its own data, writes its own changes and shows its own failures. */
export type SectionProps = Pick<ScreenProps, 'client' | 'shell' | 'onRoute' | 'projects'>

/** One card of the settings. Its file exports it, and `sections.ts` lists it. */
export interface SettingsSection {
  /** As given to `Section`. */
  id: string
  /** Its entry in the navigation column, if it has one. */
  link?: { label: string; icon: ComponentType<{ size?: number }> }
  /** Without it the section is always there. */
  shown?: (place: Pick<SectionProps, 'shell'> & { apps: Apps }) => boolean
  /** Draws a `Section`, or nothing. */
  body: ComponentType<SectionProps>
}

/** For sections that only the PC's own window has. */
export const atPc: SettingsSection['shown'] = ({ shell }) => shell !== undefined

export const headingId = (sectionId: string) => `${sectionId}-title`

/** A project that is not in the list goes by its id. */
export const projectName = (projects: SectionProps['projects'], id: string) =>
  projects.find((project) => project.id === id)?.name ?? id
