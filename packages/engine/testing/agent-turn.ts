import type { AgentEvent, AgentHandle } from '../src/agents'

/** Collects events up to and including the first of this kind. */
export const until = async ({ events }: AgentHandle, kind: AgentEvent['kind']): Promise<AgentEvent[]> => {
  const seen: AgentEvent[] = []
  for await (const event of events) {
    seen.push(event)
    if (event.kind === kind) break
  }
  return seen
}

/** Sends a message to an agent, and waits for its answer. */
export const turn = async (child: AgentHandle, message: string) => {
  const id = child.send(message)
  const events = await until(child, 'idle')
  const result = events.find((event) => event.kind === 'result')
  return { id, events, result }
}

/** The agent's texts and the tools that it called, in order. */
export const textsAndTools = (events: AgentEvent[]): string[] =>
  events.flatMap((event) => {
    if (event.kind === 'activity') return event.tool?.name ?? event.text ?? []
    return 'text' in event ? event.text : []
  })
