import type { AgentEvent } from './agent'
import type { GatewayGrant } from './gateway-grant'

/** In a tool call, replaces the server's internal name by the name that the person knows. */
export const shownAs = (event: AgentEvent, servers: GatewayGrant['servers']): AgentEvent => {
  if (event.kind !== 'activity' || !event.tool) return event
  const { name, input } = event.tool
  const server = servers.find((one) => name.startsWith(`mcp__${one.name}__`))
  if (!server) return event
  const shown = `mcp__${server.display}__${name.slice(`mcp__${server.name}__`.length)}`
  return { kind: 'activity', tool: { name: shown, input } }
}
