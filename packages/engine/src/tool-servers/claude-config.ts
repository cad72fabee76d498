import path from 'node:path'
import { type AddedServer, fields, type Project } from '@pelmoria/contract'
import { foldersUp, readJson } from '../core'
import { projectKeys } from './project-keys'

// Reads the person's own tool servers from the configuration of the Claude program. A file that cannot be read counts
// as empty.

type Entry = [name: string, server: unknown]

const serversIn = (holder: unknown): Entry[] => Object.entries(fields(fields(holder).mcpServers))

/** The servers that the person has added for a folder. The program may store them under several keys. */
const folderServers = (config: unknown, folder: string): Entry[] => {
  const projects = fields(fields(config).projects)
  return projectKeys(folder).flatMap((key) => serversIn(projects[key]))
}

const uniqueNames = (servers: Entry[]): string[] => [...new Set(servers.map(([name]) => name))]

/** The names of the servers that are added for all projects. */
export const userMcpNames = (configFile: string): string[] => uniqueNames(serversIn(readJson(configFile)))

/**
 * The names of the servers that the Claude program uses in a folder: from the person's configuration, and from the
 * `.mcp.json` of the folder and of those above it.
 */
export const projectMcpNames = (configFile: string, folder: string): string[] =>
  uniqueNames([
    ...folderServers(readJson(configFile), folder),
    ...foldersUp(path.resolve(folder)).flatMap((one) => serversIn(readJson(path.join(one, '.mcp.json')))),
  ])

/** All servers that the person has added: first those for all projects, then those of each project. */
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
