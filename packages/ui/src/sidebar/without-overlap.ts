/**
 * Runs `work` once at a time for each id. Whoever asks for it during a run gets the next run, which begins when that one has
 * ended, however many ask.
 */
export const withoutOverlap = (work: (id: string) => Promise<void>) => {
  const runs = new Map<string, { done: Promise<void>; next?: Promise<void> }>()
  const run = (id: string): Promise<void> => {
    const now = runs.get(id)
    if (now) {
      const again = () => run(id)
      now.next ??= now.done.then(again, again)
      return now.next
    }
    const done = work(id).finally(() => runs.delete(id))
    runs.set(id, { done })
    return done
  }
  return run
}
