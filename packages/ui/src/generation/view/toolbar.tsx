import type { ReactNode } from 'react'
import { Button, fieldClass } from '../../kit'
import { usd } from '../money'
import { IMG } from '../texts'
import type { GraphDesk } from './graph-desk'
import type { ShownWork } from './shown-work'
import type { Quote } from './use-quote'
import type { RunPlace } from './use-run-place'

interface Props {
  desk: GraphDesk
  shown: ShownWork
  quote: Quote | undefined
  place: RunPlace
  editable: boolean
  /** Further buttons. */
  children?: ReactNode
}

const runLabel = (quote: Quote | undefined, unsaved: boolean): string => {
  if (unsaved) return IMG.saveRun
  if (!quote) return IMG.run
  if (quote.usd === 0) return IMG.runFree
  return quote.overCap ? IMG.runOverCap(usd(quote.usd)) : IMG.runCost(usd(quote.usd))
}

export const Toolbar = ({ desk, shown: { liveRun, graph }, quote, place, editable, children }: Props) => {
  const { draft, busy } = desk.state
  return (
    <div className="flex flex-wrap items-center gap-2">
      {/* The keys make React replace the pressed button. If it were reused it would keep the focus, and the next typed
          space would cancel the paid run. */}
      {liveRun ? (
        <Button key="cancel" onClick={() => desk.cancel(liveRun)}>
          {IMG.cancel}
        </Button>
      ) : (
        <Button
          key="run"
          variant="primary"
          disabled={busy || !graph || (quote?.missingKeys.length ?? 0) > 0}
          onClick={() => desk.run(place.on, { quote })}
        >
          {runLabel(quote, draft !== undefined)}
        </Button>
      )}
      {editable && draft && (
        <>
          <Button disabled={busy} onClick={desk.save}>
            {IMG.save}
          </Button>
          <Button variant="ghost" disabled={busy} onClick={desk.discard}>
            {IMG.discard}
          </Button>
        </>
      )}
      {place.pcs.length > 0 && !liveRun && (
        <select
          aria-label={IMG.where}
          value={place.on ?? ''}
          onChange={({ target }) => place.choose(target.value)}
          className={fieldClass('w-auto max-w-40')}
        >
          <option value="">{IMG.here}</option>
          {place.pcs.map((pc) => (
            <option key={pc.id} value={pc.id}>
              {pc.online ? pc.name : IMG.pcOff(pc.name)}
            </option>
          ))}
        </select>
      )}
      {children}
    </div>
  )
}
