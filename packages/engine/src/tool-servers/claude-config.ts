import path from 'node:path'
import { type AddedServer, fields, type Project } from '@pelmoria/contract'
import { foldersUp, readJson } from '../core'
import { projectKeys } from './project-keys'

// The person's own tool servers, as the Claude program keeps them. What cannot be read holds nothing.

type Entry = [name: string, server: unknown]

const serversIn = (holder: unknown): Entry[] => Object.entries(fields(fields(holder).mcpServers))

/** The servers that the person added in a folder, which the program may keep under any of its keys. */
const folderServers = (config: unknown, folder: string): Entry[] => {
  const projects = fields(fields(config).projects)
  return projectKeys(folder).flatMap((key) => serversIn(projects[key]))
}

const names = (servers: Entry[]): string[] => [...new Set(servers.map(([name]) => name))]

/** Names of the servers for all projects. */
export const userMcpNames = (configFile: string): string[] => names(serversIn(readJson(configFile)))

/** Names of the servers that the program uses in a folder, by the person's configuration or by the folder's own. */
export const projectMcpNames = (configFile: string, folder: string): string[] =>
  names([
    ...folderServers(readJson(configFile), folder),
    ...foldersUp(path.resolve(folder)).flatMap((one) => serversIn(readJson(path.join(one, '.mcp.json')))),
  ])

/** All servers that the person added: those for all projects, then those of each project. */
export const listAddedServers = (
  configFile: string,
  projects: Pick<Project, 'id' | 'dir'>[],
): (AddedServer & { projectId: string | null })[] => {
  const config = readJson(configFile)
  return [
    ...serversIn(config).map((entry) => ({ ...addedServer(entry, 'user'), projectId: null })),
    ...projects.flatMap(({ id, dir }) =>
      folderServers(config, dir)
        .filter(([name], index, all) => all.findIndex(([other]) => other === name) === index)
        .map((entry) => ({ ...addedServer(entry, 'local'), projectId: id })),
    ),
  ]
}

const addedServer = ([name, server]: Entry, scope: AddedServer['scope']): AddedServer => {
  const { type, url, command } = fields(server)
  if (type === 'http' || type === 'sse') {
    return { name, scope, transport: type, url: typeof url === 'string' ? url : null }
  }
  const isProgram = type === 'stdio' || (type === undefined && typeof command === 'string')
  return { name, scope, transport: isProgram ? 'stdio' : 'other', url: null }
}
