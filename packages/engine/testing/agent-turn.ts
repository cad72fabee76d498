import type { AgentEvent, AgentHandle } from '../src/agents'

/** Everything up to the event of this kind. */
export const until = async ({ events }: AgentHandle, kind: AgentEvent['kind']): Promise<AgentEvent[]> => {
  const seen: AgentEvent[] = []
  for await (const event of events) {
    seen.push(event)
    if (event.kind === kind) break
  }
  return seen
}

/** Has an agent answer one message. */
export const turn = async (child: AgentHandle, message: string) => {
  const id = child.send(message)
  const events = await until(child, 'idle')
  const result = events.find((event) => event.kind === 'result')
  return { id, events, result }
}

/** What the agent has said, with the tools that it has called in between. */
export const told = (events: AgentEvent[]): string[] =>
  events.flatMap((event) => {
    if (event.kind === 'activity') return event.tool?.name ?? event.text ?? []
    return 'text' in event ? event.text : []
  })
