import type { EngineClient } from '@pelmoria/contract'
import { useRef, useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { DeviceCode, isGithubChange } from '../../github'
import { Button, Notice } from '../../kit'
import { UI } from '../../texts'
import { Fact } from '../fact'

/** Links a GitHub account. Members of one organisation share the rooms of their projects. */
export const GithubTeam = ({ client }: { client: EngineClient }) => {
  const { answer: status, problem, reload } = useAnswer(client, 'github.team.status', {}, isGithubChange)
  const [failure, setFailure] = useState<string>()
  const clicks = useRef(0)

  const run = async (method: 'github.team.connect' | 'github.team.disconnect') => {
    const click = ++clicks.current
    setFailure(undefined)
    await client.call(method, {}).then(reload, ({ message }: Error) => {
      if (click === clicks.current) setFailure(message)
    })
  }

  if (!status?.available || problem) return null
  const error = failure ?? status.error
  return (
    <Fact name={UI.ghTeam}>
      {status.login ? (
        <div className="flex flex-wrap items-center justify-between gap-2">
          <p>{UI.ghTeamLinked(status.login)}</p>
          <Button onClick={() => run('github.team.disconnect')}>{UI.ghTeamDisconnect}</Button>
        </div>
      ) : (
        <>
          <p className="mb-3 text-muted-foreground">{UI.ghTeamHint}</p>
          <Button onClick={() => run('github.team.connect')}>{UI.ghTeamConnect}</Button>
          {status.pending && <DeviceCode {...status.pending} />}
        </>
      )}
      {error && (
        <Notice tone="failed" className="mt-2">
          {error}
        </Notice>
      )}
    </Fact>
  )
}
