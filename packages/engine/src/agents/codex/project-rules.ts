import { readdir, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { type Fields, fields, records, text } from '@pelmoria/contract'
import { checkoutOf, foldersUp } from '../../core'

/** Codex reads only this many characters of a project's instructions. */
const MAX_INSTRUCTIONS = 32 * 1024

const filesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => [])

/** Whether the tool server has tools that run without asking. */
const hasUnaskedTools = ({ default_tools_approval_mode, tools }: Fields): boolean =>
  [default_tools_approval_mode, ...Object.values(fields(tools)).map((tool) => fields(tool).approval_mode)] //
    .includes('approve')

/** The settings from the project's ".codex" folders, without those that Codex ignores. */
const projectLayers = (layers: unknown): Fields[] =>
  records(layers).filter(({ name, disabledReason }) => fields(name).dotCodexFolder && !disabledReason)

/**
 * Folders whose own settings allow commands or tools without asking. Codex applies them in projects that the person
 * trusts. But trusting a project does not mean consent to each of these rules, and others may change them.
 */
export const permissiveFolders = async (layers: unknown): Promise<string[]> => {
  const folders: string[] = []
  for (const { name, config } of projectLayers(layers)) {
    const settings = text(fields(name).dotCodexFolder) ?? ''
    const hasRules = (await filesIn(join(settings, 'rules'))).some((file) => file.endsWith('.rules'))
    const servers = Object.values(fields(fields(config).mcp_servers))
    if (hasRules || servers.some((server) => hasUnaskedTools(fields(server)))) folders.push(dirname(settings))
  }
  return folders
}

/**
 * The project's tool servers, without the settings that let their tools run without asking. In an untrusted folder
 * Codex ignores the project's servers, so they are passed explicitly.
 */
export const serversWithoutApprovals = (layers: unknown): Fields =>
  Object.fromEntries(
    projectLayers(layers).flatMap(({ config }) =>
      Object.entries(fields(fields(config).mcp_servers)).map(([name, server]) => {
        const { default_tools_approval_mode: _, tools: __, ...rest } = fields(server)
        return [name, rest]
      }),
    ),
  )

/** The project's instructions for agents. Codex reads them itself, except in an untrusted folder. */
export const projectInstructions = async (folder: string): Promise<string> => {
  const places = foldersUp(folder)
  const instructions: string[] = []
  for (const place of places.slice(0, places.indexOf(checkoutOf(folder) ?? folder) + 1).reverse()) {
    const files = await filesIn(place)
    const file = ['AGENTS.override.md', 'AGENTS.md'].find((name) => files.includes(name))
    if (file) instructions.push(await readFile(join(place, file), 'utf8').catch(() => ''))
  }
  return instructions.join('\n\n').slice(0, MAX_INSTRUCTIONS)
}
