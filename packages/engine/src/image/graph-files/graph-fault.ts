/** What is wrong with a graph, in English for the agent. */
export class GraphFault extends Error {}

export const need: (holds: unknown, fault: string) => asserts holds = (holds, fault) => {
  if (!holds) throw new GraphFault(fault)
}
