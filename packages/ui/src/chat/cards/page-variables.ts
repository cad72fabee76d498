/** A variable of a frame's page, the one of ours that it follows, and its value where that is missing. */
type FollowedVariable<Name extends string = string> = readonly [Name, ours: string, fallback: string]

/** The variables for a frame's page, with the values that ours have now. */
export const pageVariables = <Name extends string>(
  variables: readonly FollowedVariable<Name>[],
): Record<Name, string> => {
  const style = getComputedStyle(document.documentElement)
  return Object.fromEntries(
    variables.map(([name, ours, fallback]) => [name, style.getPropertyValue(ours).trim() || fallback]),
  ) as Record<Name, string>
}
