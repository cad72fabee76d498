import { useEffect, useState } from 'react'

/**
 * The result of the latest `ask`. A new function is called at once. Unlike `useAnswer`, this keeps the previous result
 * meanwhile and if the call fails, so that nothing flickers or collapses.
 */
export const useLatest = <Answer>(ask: () => Promise<Answer> | undefined): Answer | undefined => {
  const [answer, setAnswer] = useState<Answer>()
  useEffect(() => {
    let latest = true
    Promise.resolve(ask()).then(
      (next) => latest && setAnswer(next),
      () => {},
    )
    return () => {
      latest = false
    }
  }, [ask])
  return answer
}
