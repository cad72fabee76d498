import type { EngineClient, EngineEvent, MethodResult } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { useAnswer } from '../client/use-answer'
import { useChange } from '../client/use-change'

export type Github = ReturnType<typeof useGithub>

export const isGithubChange = ({ type }: EngineEvent) => type === 'github.changed'

/** The state of GitHub's program on this PC and its login, kept current, with a function that starts a sign-in. */
export const useGithub = (client: EngineClient) => {
  const { answer: status, problem, reload } = useAnswer(client, 'github.status', {}, isGithubChange)
  const [code, setCode] = useState<MethodResult<'github.login'>>()
  const [failure, setFailure] = useState<string | null>(null)
  const { busy: asking, change } = useChange(setFailure)

  // After any change, the code has been used or is no longer valid.
  useEffect(() => client.onEvent((event) => isGithubChange(event) && setCode(undefined)), [client])

  const signIn = () =>
    change(async () => {
      setCode(undefined)
      setCode(await client.call('github.login', {}))
    })

  return { status, problem, reload, code, asking, failure, signIn }
}
