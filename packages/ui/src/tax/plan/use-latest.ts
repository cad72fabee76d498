import { useEffect, useState } from 'react'

/**
 * The answer to the latest question, or none when that failed; a new function asks anew. Unlike with `useAnswer`, the
 * answer before stays meanwhile, so that nothing flickers or folds up.
 */
export const useLatest = <Answer>(ask: () => Promise<Answer> | undefined): Answer | undefined => {
  const [answer, setAnswer] = useState<Answer>()
  useEffect(() => {
    let latest = true
    Promise.resolve(ask()).then(
      (next) => latest && setAnswer(next),
      () => latest && setAnswer(undefined),
    )
    return () => {
      latest = false
    }
  }, [ask])
  return answer
}
