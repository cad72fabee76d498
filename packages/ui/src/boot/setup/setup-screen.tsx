import type { EngineClient, SetupStatus } from '@pelmoria/contract'
import { Button, Notice, rovingList, ScrollArea, surfaceClass } from '../../kit'
import { LoginRow, Row } from './setup-row'
import { nextSteps } from './setup-state'
import { SETUP_COPY } from './texts'
import { useSetup } from './use-setup'

type Props = {
  client: EngineClient
  first: SetupStatus
  onStatus: (status: SetupStatus | null) => void
  onSkip: () => void
}

/** Shows the installation of the missing programs, with buttons for what the person can do. */
export const SetupScreen = ({ client, first, onStatus, onSkip }: Props) => {
  const { state, check, install, login } = useSetup(client, first, onStatus)
  const { status, busy, notes, dialog, loggingIn, loginNote } = state
  const { missing, claudeHere, loginNeeded, maySkip } = nextSteps(state)
  const occupied = busy !== null || loggingIn
  return (
    <main className="flex h-dvh items-center justify-center p-4">
      <div className={surfaceClass('flex max-h-full w-full max-w-204 flex-col p-7')}>
        <h1 className="text-xl font-semibold">{SETUP_COPY.title}</h1>
        <p className="mt-2 text-muted-foreground">{SETUP_COPY.lead}</p>
        <ScrollArea label={SETUP_COPY.title} className="-mx-2 mt-3 min-h-0 px-2">
          <ul ref={rovingList}>
            {status.items.map((item) => (
              <Row key={item.tool} item={item} busy={busy === item.tool} note={notes[item.tool]} />
            ))}
            <LoginRow state={status.login} claudeHere={claudeHere} loggingIn={loggingIn} note={loginNote} />
          </ul>
        </ScrollArea>
        {dialog && (
          <Notice tone="waiting" className="mt-2">
            {SETUP_COPY.dialogOpen}
          </Notice>
        )}
        <div className="mt-4 flex flex-wrap gap-2">
          {missing && (
            <Button variant="primary" size="lg" disabled={occupied} onClick={install}>
              {SETUP_COPY.install}
            </Button>
          )}
          {loginNeeded && (
            <Button variant="primary" size="lg" disabled={occupied} onClick={login}>
              {SETUP_COPY.login}
            </Button>
          )}
          <Button size="lg" disabled={busy !== null} onClick={check}>
            {SETUP_COPY.check}
          </Button>
          {maySkip && (
            <Button size="lg" className="ml-auto" onClick={onSkip}>
              {SETUP_COPY.skip}
            </Button>
          )}
        </div>
        {maySkip && <p className="mt-3 text-xs text-muted-foreground">{SETUP_COPY.skipNote}</p>}
      </div>
    </main>
  )
}
