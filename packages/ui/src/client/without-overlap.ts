/**
 * Runs `work` at most once at a time for each id. All calls during a run share the next run, which starts when the
 * current one has ended.
 */
export const withoutOverlap = (work: (id: string) => Promise<void>) => {
  const runs = new Map<string, { done: Promise<void>; next?: Promise<void> }>()
  const run = (id: string): Promise<void> => {
    const current = runs.get(id)
    if (current) {
      const again = () => run(id)
      current.next ??= current.done.then(again, again)
      return current.next
    }
    const done = work(id).finally(() => runs.delete(id))
    runs.set(id, { done })
    return done
  }
  return run
}
