import type { EngineClient, EngineEvent, MethodResult } from '@pelmoria/contract'
import { useInterval } from '../kit'
import { olderPc } from './older-pc'
import { useAnswer } from './use-answer'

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
  const { answer, problem, reload, set } = useAnswer<keyof typeof CHANGES>(client, method, {}, ({ type }) =>
    CHANGES[method].includes(type),
  )
  const isOld =
    problem === undefined
      ? answer !== undefined && !Array.isArray(answer?.accounts)
      : olderPc({ message: problem })
  useInterval(reload, MAIL_RETRY_MS, problem !== undefined && !isOld)
  return [isOld ? 'old' : (answer as MethodResult<Method> | undefined), set] as const
}
