/*
 * Declares the calls that list projects, add one by its folder, and remove or mark one by its id.
 */
import type { ProjectView } from '../project'

export interface ProjectMethods {
  'project.list': (p: object) => { projects: ProjectView[] }
  'project.add': (p: { dir: string; name?: string }) => { project: ProjectView }
  'project.remove': (p: { id: string }) => { ok: true }
  'project.star': (p: { projectId: string; starred: boolean }) => { project: ProjectView }
  'project.urgent': (p: { projectId: string; urgent: boolean }) => { project: ProjectView }
}
