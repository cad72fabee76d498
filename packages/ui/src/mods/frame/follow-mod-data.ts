import type { EngineClient, EngineEventType, ModData, ModDataKind } from '@pelmoria/contract'
import { followAnswer } from '../../client/follow-answer'

const CHANGES: readonly EngineEventType[] = [
  'turn.started',
  'turn.ended',
  'phase',
  'mods.changed',
  'turn.activity',
]
const TICKING: readonly ModDataKind[] = ['clock', 'git', 'usage']
const RELOAD_MS = 300
const MINUTE_MS = 60_000
/** Added to the timer, so that the engine's clock has reached the new minute too. */
const PAST_MINUTE_MS = 50

/** Loads a mod's data now, after each burst of events and, for data that ages, every minute. Returns the cleanup. */
export const followModData = (
  client: EngineClient,
  { sessionKey, id, kinds }: { sessionKey: string; id: string; kinds: readonly ModDataKind[] },
  onData: (data: ModData) => void,
): (() => void) => {
  let minute: ReturnType<typeof setTimeout> | undefined

  const { reload, stop } = followAnswer(
    client,
    {
      ask: () => client.call('mods.data', { sessionKey, id }),
      changes: (event) =>
        CHANGES.includes(event.type) && 'sessionKey' in event && event.sessionKey === sessionKey,
      burstMs: RELOAD_MS,
    },
    ({ answer, problem }) => answer && problem === undefined && onData(answer.data),
  )
  const reloadEveryMinute = () => {
    minute = setTimeout(
      () => {
        void reload()
        reloadEveryMinute()
      },
      MINUTE_MS - (Date.now() % MINUTE_MS) + PAST_MINUTE_MS,
    )
  }
  if (kinds.some((kind) => TICKING.includes(kind))) reloadEveryMinute()

  return () => {
    stop()
    clearTimeout(minute)
  }
}
