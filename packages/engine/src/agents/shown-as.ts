import type { AgentEvent } from './agent'
import type { GatewayGrant } from './gateway-grant'

/** Replaces a tool server's name in this conversation by its own name, which the person knows. */
export const shownAs = (event: AgentEvent, servers: GatewayGrant['servers']): AgentEvent => {
  if (event.kind !== 'activity' || !event.tool) return event
  const { name, input } = event.tool
  const server = servers.find((one) => name.startsWith(`mcp__${one.name}__`))
  if (!server) return event
  const shown = `mcp__${server.display}__${name.slice(`mcp__${server.name}__`.length)}`
  return { kind: 'activity', tool: { name: shown, input } }
}
