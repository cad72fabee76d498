import type { EngineClient, GoogleAccountView } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { followAnswer } from '../client/follow-answer'
import { olderPc } from '../client/older-pc'

const RETRY_MS = 5000

/** "old": the PC's application is older than this page and has no mail. */
type MailboxAccounts = GoogleAccountView[] | 'old'

const ask = (client: EngineClient): Promise<MailboxAccounts> =>
  client.call('mailbox.accounts', {}).then(
    (answer) => (Array.isArray(answer?.accounts) ? answer.accounts : 'old'),
    (error) => (olderPc(error) ? 'old' : Promise.reject(error)),
  )

/** The linked Google accounts; undefined until they are known. */
export const useMailboxAccounts = (client: EngineClient): MailboxAccounts | undefined => {
  const [known, setKnown] = useState<{ client: EngineClient; accounts?: MailboxAccounts }>()
  useEffect(() => {
    let retry: ReturnType<typeof setTimeout> | undefined
    const follower = followAnswer(
      client,
      {
        ask: () => ask(client),
        changes: ({ type }) => type === 'google.changed' || type === 'project.changed',
      },
      ({ answer, problem }) => {
        setKnown({ client, accounts: answer })
        clearTimeout(retry)
        if (problem !== undefined) retry = setTimeout(follower.reload, RETRY_MS)
      },
    )
    return () => {
      clearTimeout(retry)
      follower.stop()
    }
  }, [client])
  return known?.client === client ? known.accounts : undefined
}
