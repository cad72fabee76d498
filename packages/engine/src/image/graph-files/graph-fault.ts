import { errorText } from '../../core'

/** Ends the check of a graph, or of the story that one is made from, with its fault: in English for the agent. */
export const need: (holds: unknown, fault: string) => asserts holds = (holds, fault) => {
  if (!holds) throw new Error(fault)
}

/** What the work gives, or the first fault that it met. It never fails: one file must not hide the others of its folder. */
export const orFault = <T>(work: () => T): T | { error: string } => {
  try {
    return work()
  } catch (error) {
    return { error: errorText(error) }
  }
}
