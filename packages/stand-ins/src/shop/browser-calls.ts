/** The ref of the element with this name in a snapshot. */
export const refOf = (snapshot: string, name: string): string =>
  snapshot
    .split('\n')
    .find((line) => /^\s*\[\d+\] /.test(line) && line.includes(` "${name}"`))
    ?.match(/\d+/)?.[0] ?? ''

/**
 * A step of a scripted model that calls a browser tool. Give `ref` and `confirmRef` as element names; the newest
 * snapshot provides the refs.
 */
export const browserCall =
  (name: string, input: Record<string, unknown> = {}) =>
  ({ results }: { results: string[] }) => {
    const snapshot = results.findLast((result) => result.includes('\nElements:\n')) ?? ''
    const refs = ['ref', 'confirmRef']
      .filter((key) => key in input)
      .map((key) => [key, refOf(snapshot, `${input[key]}`)])
    return {
      tool: `mcp__pelmoria-browser__browser_${name}`,
      input: { ...input, ...Object.fromEntries(refs) },
    }
  }
