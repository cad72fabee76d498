import type { EngineClient, GithubStatus } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

export type Github = ReturnType<typeof useGithub>

/** Follows GitHub's program on this PC and its login, and begins a sign-in. */
export const useGithub = (client: EngineClient) => {
  const [status, setStatus] = useState<GithubStatus>()
  const [code, setCode] = useState<{ code: string; url: string }>()
  const [asking, setAsking] = useState(false)

  useEffect(() => {
    let latest = 0
    const load = async () => {
      const number = ++latest
      const answer = await client.call('github.status', {}).catch(() => undefined)
      if (answer && number === latest) setStatus(answer)
    }
    load()
    return client.onEvent(({ type }) => {
      if (type !== 'github.changed') return
      setCode(undefined)
      load()
    })
  }, [client])

  const signIn = async () => {
    setAsking(true)
    setCode(await client.call('github.login', {}).catch(() => undefined))
    setAsking(false)
  }

  return { status, code, asking, signIn }
}
