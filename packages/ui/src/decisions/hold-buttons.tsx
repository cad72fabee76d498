import type { DecisionItem, EngineClient, Snooze } from '@pelmoria/contract'
import { Button } from '../kit'
import { isHeld } from './items'
import { DECISIONS_UI as UI } from './texts'

type Props = {
  client: EngineClient
  item: DecisionItem
  /** The snooze times that the engine offers now. */
  snooze: readonly Snooze[]
  choosing: boolean
  busy: boolean
  onChoosing: () => void
  /** Runs a change, unless another one is in progress. */
  run: (call: () => Promise<{ ok: boolean }>) => void
}

/** Snoozes an item, sets it aside, or undoes either. */
export const HoldButtons = ({ client, item, snooze, choosing, busy, onChoosing, run }: Props) => {
  const { id } = item.approval
  const snoozeUntil = (until: Snooze | null) => run(() => client.call('nudge.snooze', { id, until }))
  const setAside = (on: boolean) => run(() => client.call('nudge.dismiss', { id, on }))
  const look = { size: 'sm', 'aria-disabled': busy } as const
  if (isHeld(item)) {
    return (
      <Button {...look} onClick={() => (item.dismissedAt === null ? snoozeUntil(null) : setAside(false))}>
        {UI.back}
      </Button>
    )
  }
  if (choosing) {
    return (
      <fieldset aria-label={UI.snoozeTo} className="flex flex-wrap gap-1.5">
        {snooze.map((until) => (
          <Button key={until} {...look} onClick={() => snoozeUntil(until)}>
            {UI.choice[until]}
          </Button>
        ))}
      </fieldset>
    )
  }
  return (
    <>
      <Button {...look} onClick={() => busy || onChoosing()}>
        {UI.snooze}
      </Button>
      <Button {...look} title={UI.asideTitle} onClick={() => setAside(true)}>
        {UI.aside}
      </Button>
    </>
  )
}
