import { FOR_EVER_MS, type Session } from '../devtools'

/** Evaluates an expression and awaits its value. Rejects with what the script threw. */
export async function evaluate<T>(
  session: Session,
  expression: string,
  options: { contextId?: number; uniqueContextId?: string; userGesture?: boolean } = {},
): Promise<T> {
  const { result, exceptionDetails } = await session.send(
    'Runtime.evaluate',
    { expression, awaitPromise: true, returnByValue: true, ...options },
    FOR_EVER_MS,
  )
  if (!exceptionDetails) return result.value
  throw new Error(exceptionDetails.exception?.description?.split('\n', 1)[0] ?? exceptionDetails.text)
}
