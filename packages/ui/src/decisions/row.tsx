import { type DecisionsView, decideParams, type EngineClient, isQuestionCard } from '@pelmoria/contract'
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { ChatApproval } from '../chat'
import { useChange } from '../client/use-change'
import { Badge, Button, ChevronRightIcon, classes, Notice, rovingStrip } from '../kit'
import { HoldButtons } from './hold-buttons'
import { isHeld, type OpenTarget, openTarget, type PlacedItem, placeOf, when } from './items'
import { DECISIONS_UI as UI } from './texts'

/** Props that all rows of the screen share. */
export type RowContext = {
  client: EngineClient
  atPc: boolean
  view: DecisionsView
  onOpen: (target: OpenTarget) => void
}

type Props = RowContext & PlacedItem & { showProject?: boolean }

/** One decision: where it waits, its card, and the buttons that postpone it. */
export const Row = ({ client, atPc, view, onOpen, item, group, showProject }: Props) => {
  const [message, setMessage] = useState<string | null>(null)
  const [choosing, setChoosing] = useState(false)
  const [shown, setShown] = useState(false)
  const { busy, change } = useChange(setMessage)
  const row = useRef<HTMLLIElement>(null)
  useFocusOnward(row)
  const run = (call: () => Promise<{ ok: boolean; message?: string }>, failure: string) =>
    change(async () => {
      const answer = await call().catch(() => undefined)
      setChoosing(false)
      if (!answer?.ok) throw new Error(answer?.message || failure)
    })

  const { approval, where, snoozedUntil, dismissedAt } = item
  const held = isHeld(item)
  const target = openTarget(item, group)
  return (
    <li ref={row} className="flex flex-col gap-2 py-4">
      <p className="flex flex-wrap items-center gap-x-1.5 gap-y-1 text-sm text-muted-foreground">
        <span className={classes('font-medium', !held && 'text-foreground')}>
          {showProject ? placeOf(item, group) : where.title}
        </span>
        <span>· {where.what}</span>
        <span>· {UI.age(view.at - item.askedAt)}</span>
        {snoozedUntil !== null && <Badge tone="quiet">{UI.snoozed(when(snoozedUntil))}</Badge>}
        {dismissedAt !== null && <Badge tone="quiet">{UI.asideOn}</Badge>}
      </p>
      {(!held || shown) && (
        <ChatApproval
          client={client}
          atPc={atPc}
          approval={isQuestionCard(approval.tool) ? approval : { ...approval, noEdit: true }}
          onDecide={(decision, input) =>
            run(() => client.call('approval.decide', decideParams(approval.id, decision, input)), UI.failed)
          }
          onMailOpen={target ? () => onOpen(target) : undefined}
        />
      )}
      <div ref={rovingStrip} className="flex flex-wrap items-center gap-1.5">
        <HoldButtons
          client={client}
          item={item}
          snooze={view.snooze}
          choosing={choosing}
          busy={busy}
          onChoosing={() => setChoosing(true)}
          run={(call) => run(call, UI.stateFailed)}
        />
        {held && (
          <Button size="sm" variant="ghost" aria-expanded={shown} onClick={() => setShown(!shown)}>
            {shown ? UI.hide : UI.show}
          </Button>
        )}
        {!held && choosing && (
          <Button size="sm" variant="ghost" onClick={() => setChoosing(false)}>
            {UI.hide}
          </Button>
        )}
        {target && (
          <Button size="sm" variant="ghost" className="ml-auto" onClick={() => onOpen(target)}>
            {UI.open}
            <ChevronRightIcon size={14} />
          </Button>
        )}
      </div>
      {message && (
        <Notice tone="failed" role="status">
          {message}
        </Notice>
      )}
    </li>
  )
}

/** When an answered row disappears, moves its focus to the next row, or to the screen. */
const useFocusOnward = (row: RefObject<HTMLElement | null>) =>
  useLayoutEffect(() => {
    const element = row.current
    return () => {
      if (!element?.contains(document.activeElement)) return
      const next = element.nextElementSibling ?? element.closest('[role=group]')
      if (!(next instanceof HTMLElement)) return
      if (next.tabIndex < 0) next.tabIndex = -1 // without the attribute the element could not get the focus
      next.focus()
    }
  }, [row])
