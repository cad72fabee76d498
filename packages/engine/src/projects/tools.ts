import { homedir } from 'node:os'
import path from 'node:path'
import type { Project } from '@pelmoria/contract'
import { PROJECT_ADD, PROJECTS_INSTRUCTIONS, PROJECTS_MCP_COPY } from './texts'

export const PROJECTS_SERVER = 'pelmoria-projects'

type AddProject = (dir: string, name?: string) => Pick<Project, 'name' | 'dir'>

/** The tool server that lets an agent register a folder as a project. */
export const projectsMcpFor = async (add: AddProject) => {
  // Both take too long to load for a start of the application in which no agent may be needed.
  const [{ createSdkMcpServer, tool }, { z }] = await Promise.all([
    import('@anthropic-ai/claude-agent-sdk'),
    import('zod'),
  ])
  const input = {
    dir: z.string().min(1).max(1024).describe(PROJECT_ADD.dir),
    name: z.string().max(80).optional().describe(PROJECT_ADD.name),
  }
  const handlers = projectsToolHandlers(add)
  return createSdkMcpServer({
    name: PROJECTS_SERVER,
    version: '1.0.0',
    instructions: PROJECTS_INSTRUCTIONS,
    tools: [tool('project_add', PROJECT_ADD.description, input, async (args) => handlers.project_add(args))],
  })
}

export const projectsToolHandlers = (add: AddProject, home = homedir()) => ({
  project_add: ({ dir, name }: { dir: string; name?: string }) => {
    try {
      const project = add(absoluteFolder(dir.trim(), home), name?.trim() || undefined)
      return { content: [textPart(PROJECTS_MCP_COPY.added(project.name, project.dir))] }
    } catch (error) {
      return { content: [textPart((error as Error).message)], isError: true }
    }
  },
})

const textPart = (text: string) => ({ type: 'text' as const, text })

const absoluteFolder = (dir: string, home: string): string => {
  if (dir === '~') return home
  if (/^~[/\\]/.test(dir)) return path.join(home, dir.slice(2))
  if (path.isAbsolute(dir)) return path.normalize(dir)
  throw new Error(PROJECTS_MCP_COPY.notAbsolute)
}
