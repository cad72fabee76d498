import type { ProjectToolId } from '../tool-servers/tool-switch'
import type { ProjectView, ToolsView } from './project'

export interface ProjectMethods {
  /** `decisions`: how many approvals wait for the person, without those that were put off. */
  'project.list': (p: object) => { projects: ProjectView[]; decisions?: number }
  'project.add': (p: { dir: string; name?: string }) => { project: ProjectView }
  'project.remove': (p: { id: string }) => { ok: true }
  'project.star': (p: { projectId: string; starred: boolean }) => { project: ProjectView }
  'project.urgent': (p: { projectId: string; urgent: boolean }) => { project: ProjectView }
  /** Makes a conversation the seat of the project's manager; null switches the manager off. */
  'project.setPm': (p: { projectId: string; sessionKey: string | null }) => { project: ProjectView }
  /** For these three, the id "zun" stands for the assistant. */
  'project.toolsOf': (p: { id: string }) => { project: ToolsView }
  'project.setTools': (p: { id: string; tools: Partial<Record<ProjectToolId, boolean>> }) => {
    project: ToolsView
  }
  'project.setConnectors': (p: { id: string; claudeAi: boolean }) => { project: ToolsView }
}

export interface DevServerMethods {
  /** The web servers that the person develops with on this PC, by their addresses. */
  'dev.servers': (p: object) => { urls: string[] }
}

export interface ProjectEvents {
  'project.changed': object
}
