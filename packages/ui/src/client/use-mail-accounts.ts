import type { EngineClient, EngineEvent, MethodResult } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { followAnswer } from './follow-answer'
import { olderPc } from './older-pc'

const MAIL_RETRY_MS = 5000

/** The methods that list the Google accounts, each with the events after which it is called again. */
const CHANGES: Record<'mail.status' | 'mailbox.accounts', EngineEvent['type'][]> = {
  'mail.status': ['google.changed', 'mail.changed'],
  'mailbox.accounts': ['google.changed', 'project.changed'],
}

/**
 * The answer of a method that lists the Google accounts, kept current, and a function that replaces it. Undefined while
 * it loads; "old" when the PC's application is older than this page and lacks the method.
 */
export const useMailAccounts = <Method extends keyof typeof CHANGES>(
  client: EngineClient,
  method: Method,
) => {
  type Answer = MethodResult<Method> | 'old'
  const [known, setKnown] = useState<{ client: EngineClient; answer?: Answer }>()
  useEffect(() => {
    let retry: ReturnType<typeof setTimeout> | undefined
    const ask = (): Promise<Answer> =>
      client.call<keyof typeof CHANGES>(method, {}).then(
        (answer) => (Array.isArray(answer?.accounts) ? (answer as Answer) : 'old'),
        (error) => (olderPc(error) ? 'old' : Promise.reject(error)),
      )
    const follower = followAnswer(
      client,
      { ask, changes: ({ type }) => CHANGES[method].includes(type) },
      ({ answer, problem }) => {
        clearTimeout(retry)
        if (problem === undefined) setKnown({ client, answer })
        else retry = setTimeout(follower.reload, MAIL_RETRY_MS)
      },
    )
    return () => {
      clearTimeout(retry)
      follower.stop()
    }
  }, [client, method])
  const replace = (answer: Answer) => setKnown({ client, answer })
  return [known?.client.call === client.call ? known.answer : undefined, replace] as const
}
