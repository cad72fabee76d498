import type { AgentEvent } from './agent'
import type { GatewayGrant } from './gateway-grant'

/** Names the application's own tool servers as the person knows them, not as this one conversation reaches them. */
export const shownAs = (event: AgentEvent, servers: GatewayGrant['servers']): AgentEvent => {
  if (event.kind !== 'activity' || !event.tool) return event
  const { name, input } = event.tool
  const server = servers.find((one) => name.startsWith(`mcp__${one.name}__`))
  if (!server) return event
  const shown = `mcp__${server.display}__${name.slice(`mcp__${server.name}__`.length)}`
  return { kind: 'activity', tool: { name: shown, input } }
}
