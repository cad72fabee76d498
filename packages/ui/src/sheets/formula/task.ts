// Recursion without the call stack: brackets nest thousands deep, and references chain through a whole tab.

/** A generator that yields another task instead of calling it, and is resumed with that task's result. */
export interface Task<T> extends Generator<Step<T>, T, T> {}

/** A result that is known already, or the task that finds it. */
export type Step<T> = T | Task<T>

export const isTask = <T>(step: Step<T>): step is Task<T> =>
  typeof step === 'object' && step !== null && 'next' in step

/** Runs a task and the tasks that it yields on an explicit stack, and returns the result. */
export const runTask = <T>(start: Step<T>): T => {
  const stack: Task<T>[] = []
  let step = start
  for (;;) {
    if (isTask(step)) stack.push(step)
    else if (stack.length === 0) return step
    // A generator ignores the argument of its first `next`, so a task that was just pushed can get anything.
    const { done, value } = (stack[stack.length - 1] as Task<T>).next(step as T)
    if (done) stack.pop()
    step = value
  }
}
