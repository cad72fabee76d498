import type { EngineClient, SessionView } from '@pelmoria/contract'
import { useEffect } from 'react'
import { ago, Button, surfaceClass } from '../kit'
import { titleOf } from './lanes'
import { MAP } from './texts'

type Props = {
  client: EngineClient
  project: string
  session: SessionView
  now: number
  onResume: () => void
}

const whyNoBrief = ({ brief, startedAt }: SessionView) => {
  if (brief === undefined) return MAP.briefOldPc
  return startedAt === undefined ? MAP.briefNoMessages : MAP.briefPending
}

/** How far a conversation got, and what comes next. */
export const BriefCard = ({ client, project, session, now, onResume }: Props) => {
  const { key, brief, startedAt } = session
  const due = startedAt !== undefined && brief === null
  useEffect(() => {
    // Makes the engine write the missing brief, which arrives as a change of the conversation.
    if (due) client.call('session.brief', { key }).catch(() => {})
  }, [client, key, due])

  return (
    <section
      aria-label={MAP.brief}
      className={surfaceClass('flex shrink-0 flex-col gap-2 px-5 py-4 text-sm')}
    >
      <p className="truncate text-xs text-muted-foreground">
        {project} · {titleOf(session)}
      </p>
      {brief ? (
        <dl className="grid grid-cols-[auto_1fr] gap-x-3 gap-y-1 wrap-anywhere">
          <dt className="font-semibold">{MAP.done}</dt>
          <dd>{brief.done || MAP.blank}</dd>
          <dt className="font-semibold">{MAP.next}</dt>
          <dd className={brief.needsMe ? 'text-warning' : undefined}>
            {brief.next || MAP.blank}
            {brief.needsMe && ` ${MAP.myDecision}`}
          </dd>
        </dl>
      ) : (
        <p className="text-muted-foreground">{whyNoBrief(session)}</p>
      )}
      <div className="flex items-center gap-2">
        <Button variant="primary" size="sm" onClick={onResume}>
          {MAP.resume}
        </Button>
        {brief && <span className="text-xs text-muted-foreground">{MAP.briefAge(ago(brief.at, now))}</span>}
      </div>
    </section>
  )
}
