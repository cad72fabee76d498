/** A CSS variable of a frame's page, our variable that it copies, and the value if ours is missing. */
type FollowedVariable<Name extends string = string> = readonly [Name, ours: string, fallback: string]

/** The CSS variables for a frame's page, with the current values of ours. */
export const pageVariables = <Name extends string>(
  variables: readonly FollowedVariable<Name>[],
): Record<Name, string> => {
  const style = getComputedStyle(document.documentElement)
  return Object.fromEntries(
    variables.map(([name, ours, fallback]) => [name, style.getPropertyValue(ours).trim() || fallback]),
  ) as Record<Name, string>
}
