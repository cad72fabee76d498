const LOOKUP_MS = 10_000

/** The newest release of Codex in the package registry, or null when it is unknown. */
export const latestCodexOnNpm = async (registry: string): Promise<string | null> => {
  if (!registry) return null
  try {
    const address = `${registry.replace(/\/$/, '')}/@openai/codex/latest`
    const answer = await fetch(address, { signal: AbortSignal.timeout(LOOKUP_MS) })
    if (!answer.ok) return null
    const { version } = (await answer.json()) as { version?: unknown }
    return typeof version === 'string' && /^\d+\.\d+\.\d+$/.test(version) ? version : null
  } catch {
    return null // No answer, or none that can be parsed.
  }
}
