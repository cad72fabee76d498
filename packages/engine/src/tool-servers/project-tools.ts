import { fields, isRecord, PROJECT_TOOL_IDS, type ProjectToolId } from '@pelmoria/contract'
import type { Settings } from '../core'
import { TOOL_COPY } from './texts'

// `projectId` is null for the assistant.

const toolsKey = (projectId: string | null) => `project_tools.${projectId ?? 'zun'}`
const connectorsKey = (projectId: string | null) => `connectors.${projectId ?? 'zun'}`

/** For each tool: true if the person has switched it off. */
export const readProjectTools = (
  settings: Settings,
  projectId: string | null,
): Record<ProjectToolId, boolean> => {
  const stored = fields(settings.getJson(toolsKey(projectId)))
  const off = PROJECT_TOOL_IDS.map((id) => [id, stored[id] === false])
  return Object.fromEntries(off) as Record<ProjectToolId, boolean>
}

/** Switches tools on (true) or off (false). Tools that are not named do not change. */
export const setProjectTools = (settings: Settings, projectId: string | null, tools: unknown): void => {
  if (!isRecord(tools)) throw new Error(TOOL_COPY.unknown(String(tools)))
  const unknown = Object.keys(tools).find((id) => !PROJECT_TOOL_IDS.some((known) => known === id))
  if (unknown !== undefined) throw new Error(TOOL_COPY.unknown(unknown))
  const wasOff = readProjectTools(settings, projectId)
  const off = PROJECT_TOOL_IDS.filter((id) => {
    const on = tools[id]
    return typeof on === 'boolean' ? !on : wasOff[id]
  })
  settings.set(toolsKey(projectId), JSON.stringify(Object.fromEntries(off.map((id) => [id, false]))))
}

/** Whether conversations may use the connectors of the person's Claude account. Off by default. */
export const connectorsOn = (settings: Settings, projectId: string | null): boolean =>
  fields(settings.getJson(connectorsKey(projectId))).claudeAi === true

export const setConnectors = (settings: Settings, projectId: string | null, on: boolean): void =>
  settings.set(connectorsKey(projectId), JSON.stringify(on ? { claudeAi: true } : {}))
