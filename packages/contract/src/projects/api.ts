import type { ProjectToolId } from '../tool-servers/tool-switch'
import type { ProjectView, ToolsView } from './project'

export interface ProjectMethods {
  /** `decisions`: the number of approvals that wait for the person, without snoozed and dismissed ones. */
  'project.list': (p: object) => { projects: ProjectView[]; decisions?: number }
  'project.add': (p: { dir: string; name?: string }) => { project: ProjectView }
  'project.remove': (p: { id: string }) => { ok: true }
  'project.star': (p: { projectId: string; starred: boolean }) => { project: ProjectView }
  'project.urgent': (p: { projectId: string; urgent: boolean }) => { project: ProjectView }
  /** Makes a conversation the project's manager; null turns the manager off. */
  'project.setPm': (p: { projectId: string; sessionKey: string | null }) => { project: ProjectView }
  /** In these three methods, the id "zun" means the assistant. */
  'project.toolsOf': (p: { id: string }) => { project: ToolsView }
  'project.setTools': (p: { id: string; tools: Partial<Record<ProjectToolId, boolean>> }) => {
    project: ToolsView
  }
  'project.setConnectors': (p: { id: string; claudeAi: boolean }) => { project: ToolsView }
}

export interface DevServerMethods {
  /** Addresses of the local development servers that run on this PC. */
  'dev.servers': (p: object) => { urls: string[] }
}

export interface ProjectEvents {
  'project.changed': object
}
