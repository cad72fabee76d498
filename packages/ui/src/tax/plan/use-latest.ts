import { useEffect, useState } from 'react'

/**
 * The result of the latest `ask`, or undefined if it failed. A new function is called at once. Unlike `useAnswer`, this
 * keeps the previous result meanwhile, so that nothing flickers or collapses.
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
