import type { GithubStatus } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { Button, FailedState, LoadingState, Notice } from '../kit'
import { UI } from '../texts'
import { DeviceCode } from './device-code'
import type { Github } from './use-github'

type SignedIn = GithubStatus & { login: string }

const isSignedIn = (status: GithubStatus): status is SignedIn => status.login !== null

type Props = { github: Github; children: (status: SignedIn) => ReactNode }

/** Offers to sign in to GitHub, or says what is missing. Once someone is signed in, shows the children. */
export const GithubAccess = ({ github, children }: Props) => {
  const { status, problem, reload, code, asking, failure, signIn } = github
  if (!status && problem) return <FailedState onRetry={reload}>{problem}</FailedState>
  if (!status) return <LoadingState />
  if (!status.installed) return <p>{UI.ghNotInstalled}</p>
  if (isSignedIn(status)) {
    return (
      <>
        <p className="text-muted-foreground">{UI.ghConnected(status.login)}</p>
        {children(status)}
      </>
    )
  }
  return (
    <>
      <Button variant="primary" loading={asking && UI.ghLogin} onClick={signIn}>
        {UI.ghLogin}
      </Button>
      {code && <DeviceCode {...code} />}
      {failure && (
        <Notice tone="failed" className="mt-3">
          {failure}
        </Notice>
      )}
    </>
  )
}
