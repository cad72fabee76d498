import { useAction } from '../../settings/use-action'

/**
 * Runs the changes of one row or part of a section, then calls `reload`, also after a failure, which may have changed
 * something.
 */
export const useAct = (reload?: () => unknown) => {
  const { busy, note, run } = useAction(reload)
  const act = (change: () => Promise<unknown>, done?: string) =>
    run('act', async () => {
      await change()
      return done === undefined ? undefined : { tone: 'done', children: done }
    })
  return { busy: busy !== undefined, note, act }
}
