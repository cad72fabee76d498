import { type EngineClient, isKeyOf } from '@pelmoria/contract'
import { useCallback } from 'react'
import { useLatest } from '../../client/use-latest'
import { Button } from '../../kit'
import type { Route } from '../../routes/route'
import { MEET_MIC_COPY as COPY } from '../texts'
import { Bar } from './bar'

type Props = { client: EngineClient; onRoute: (route: Route) => void }
type Place = { title: string; route?: Route }

const UNKNOWN: Place = { title: COPY.unknown }

const whereIs = async (client: EngineClient, key: string): Promise<Place> => {
  if (isKeyOf('zun', key)) return { title: COPY.zun, route: { kind: 'zun' } }
  for (const { id: projectId, name } of (await client.call('project.list', {})).projects) {
    const { sessions } = await client.call('session.list', { projectId, only: key })
    const found = sessions.find((session) => session.key === key)
    if (found) return { title: found.title || name, route: { kind: 'session', key, projectId } }
  }
  return UNKNOWN
}

/** Names the conversations whose browser tabs use the microphone, with a link to each. */
export const MeetMicBar = ({ keys, ...props }: Props & { keys: string[] }) => (
  <Bar
    alarm
    label={COPY.label}
    controls={keys.map((key) => <ConversationButton key={key} sessionKey={key} {...props} />)}
  >
    <span className="flex items-center gap-2">
      <span aria-hidden className="size-2 shrink-0 rounded-full bg-danger" />
      {COPY.label}
    </span>
  </Bar>
)

const ConversationButton = ({ client, sessionKey, onRoute }: Props & { sessionKey: string }) => {
  const find = useCallback(() => whereIs(client, sessionKey).catch(() => UNKNOWN), [client, sessionKey])
  const { title, route } = useLatest(find) ?? UNKNOWN
  return (
    <Button
      variant="outline"
      size="sm"
      aria-label={`${title} — ${COPY.open}`}
      onClick={() => route && onRoute(route)}
    >
      <span className="max-w-72 truncate">{`${title} · ${COPY.open}`}</span>
    </Button>
  )
}
