/** What is wrong with a graph, or with the story that one is made from: in English for the agent. */
class GraphFault extends Error {}

export const need: (holds: unknown, fault: string) => asserts holds = (holds, fault) => {
  if (!holds) throw new GraphFault(fault)
}

/** What the work gives, or the first fault that it met. */
export const orFault = <T>(work: () => T): T | { error: string } => {
  try {
    return work()
  } catch (error) {
    if (error instanceof GraphFault) return { error: error.message }
    throw error
  }
}
