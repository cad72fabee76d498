/** The number of tokens in few characters: 999, 312K, 2.3M. */
export const contextSize = (tokens: number): string => {
  if (tokens < 1000) return String(tokens)
  if (tokens < 1_000_000) return `${Math.round(tokens / 1000)}K`
  return `${(tokens / 1_000_000).toFixed(1)}M`
}
