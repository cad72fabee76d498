import { readdir, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { type Fields, fields, records, text } from '@pelmoria/contract'
import { checkoutOf, foldersUp } from '../../core'

/** How much of a project's words Codex itself takes in. */
const LONGEST = 32 * 1024

const filesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => [])

/** Some of its tools run without a question, whatever they do. */
const isApproved = ({ default_tools_approval_mode, tools }: Fields): boolean =>
  [default_tools_approval_mode, ...Object.values(fields(tools)).map((tool) => fields(tool).approval_mode)] //
    .includes('approve')

/** The settings that projects bring along and that Codex heeds. */
const projectLayers = (layers: unknown): Fields[] =>
  records(layers).filter(({ name, disabledReason }) => fields(name).dotCodexFolder && !disabledReason)

/**
 * The folders whose own settings let commands or tools run without a question. Codex heeds them where the person trusts
 * the project; but who does so has not agreed to each of them, and others may change them.
 */
export const permissiveFolders = async (layers: unknown): Promise<string[]> => {
  const folders: string[] = []
  for (const { name, config } of projectLayers(layers)) {
    const settings = text(fields(name).dotCodexFolder) ?? ''
    const hasRules = (await filesIn(join(settings, 'rules'))).some((file) => file.endsWith('.rules'))
    const servers = Object.values(fields(fields(config).mcp_servers))
    if (hasRules || servers.some((server) => isApproved(fields(server)))) folders.push(dirname(settings))
  }
  return folders
}

/** Their tool servers, which Codex leaves out as well when it is to distrust a folder; without what they allow themselves. */
export const askingServers = (layers: unknown): Fields =>
  Object.fromEntries(
    projectLayers(layers).flatMap(({ config }) =>
      Object.entries(fields(fields(config).mcp_servers)).map(([name, server]) => {
        const { default_tools_approval_mode: _, tools: __, ...rest } = fields(server)
        return [name, rest]
      }),
    ),
  )

/** What the project tells its agents. Codex reads it by itself, but not in a folder that it is to distrust. */
export const projectWords = async (folder: string): Promise<string> => {
  const places = foldersUp(folder)
  const words: string[] = []
  for (const place of places.slice(0, places.indexOf(checkoutOf(folder) ?? folder) + 1).reverse()) {
    const files = await filesIn(place)
    const file = ['AGENTS.override.md', 'AGENTS.md'].find((name) => files.includes(name))
    if (file) words.push(await readFile(join(place, file), 'utf8').catch(() => ''))
  }
  return words.join('\n\n').slice(0, LONGEST)
}
