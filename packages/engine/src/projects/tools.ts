/*
 * Offers agents a tool server whose project_add tool passes a folder and an optional name to the
 * injected `add`. The folder is first made absolute. A failure there or in `add` goes back to the
 * agent as an error text, so the handler does not reject.
 */
import { homedir } from 'node:os'
import path from 'node:path'
import { type Project, plainFileName, plainName } from '@pelmoria/contract'
import { textField, withDetail } from '../approvals'
import { cut } from '../core'
import { type OwnServer, toolServer, toolText } from '../tool-servers'
import { PROJECT_ADD, PROJECTS_INSTRUCTIONS, PROJECTS_MCP_COPY } from './texts'

export const PROJECTS_SERVER: OwnServer = {
  name: 'pelmoria-projects',
  tools: {
    project_add: {
      line: (input) => {
        const [dir, name] = [textField(input, 'dir'), textField(input, 'name')]
        return withDetail(`프로젝트 추가 · ${plainFileName(dir)}`, cut(plainName(name), 40))
      },
      unasked: 'auto',
    },
  },
}

type AddProject = (dir: string, name?: string) => Promise<Pick<Project, 'name' | 'dir'>>

/** The tool server that lets an agent register a folder as a project. */
export const projectsMcpFor = (add: AddProject) =>
  toolServer(PROJECTS_SERVER.name, PROJECTS_INSTRUCTIONS, ({ tool, z }) => {
    const input = {
      dir: z.string().min(1).max(1024).describe(PROJECT_ADD.dir),
      name: z.string().max(80).optional().describe(PROJECT_ADD.name),
    }
    return [tool('project_add', PROJECT_ADD.description, input, projectsToolHandlers(add).project_add)]
  })

export const projectsToolHandlers = (add: AddProject, home = homedir()) => ({
  project_add: async ({ dir, name }: { dir: string; name?: string }) => {
    try {
      // A name of only spaces becomes undefined, as if none had been given.
      const project = await add(absoluteFolder(dir.trim(), home), name?.trim() || undefined)
      return toolText(PROJECTS_MCP_COPY.added(project.name, project.dir))
    } catch (error) {
      return toolText((error as Error).message, true)
    }
  },
})

const absoluteFolder = (dir: string, home: string): string => {
  if (dir === '~') return home
  // With the home /home/a, `~/shop` gives /home/a/shop: slice(2) drops the tilde and the
  // separator. `~bob/shop` does not match and is not absolute either, so it ends in the throw
  // below.
  if (/^~[/\\]/.test(dir)) return path.join(home, dir.slice(2))
  if (path.isAbsolute(dir)) return path.normalize(dir)
  throw new Error(PROJECTS_MCP_COPY.notAbsolute)
}
