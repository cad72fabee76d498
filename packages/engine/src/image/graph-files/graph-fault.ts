import { errorText } from '../../core'

/** Asserts a condition of a valid graph or story. The error names the fault in English, for the agent. */
export const need: (holds: unknown, fault: string) => asserts holds = (holds, fault) => {
  if (!holds) throw new Error(fault)
}

/** The result of `work`, or its error as a value: one broken file must not hide the others in its folder. */
export const orFault = <T>(work: () => T): T | { error: string } => {
  try {
    return work()
  } catch (error) {
    return { error: errorText(error) }
  }
}
