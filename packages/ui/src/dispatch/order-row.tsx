import {
  type DispatchOrder,
  dispatchActionLabel,
  isOrderRunning,
  type OrderState,
  orderHasReport,
} from '@pelmoria/contract'
import { Badge, Button, Notice, ScrollArea, type Tone } from '../kit'
import { argsLine, reportLines } from './report-lines'
import { DISPATCH_UI as UI } from './texts'

const TONES: Partial<Record<OrderState, Tone>> = {
  reported: 'done',
  failed: 'failed',
  cancelled: 'failed',
  expired: 'failed',
}

interface Props {
  order: DispatchOrder
  agentName: string
  busy: boolean
  /** Only given on the central PC. */
  onSettle?: (to: 'confirmed' | 'closed') => void
}

export const OrderRow = ({ order, agentName, busy, onSettle }: Props) => {
  const label = dispatchActionLabel(order.action)
  const args = argsLine(order.args)
  const lines = orderHasReport(order) ? reportLines(order.action, order.result) : []
  return (
    <li className="flex flex-col gap-2 p-4">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <Badge tone={TONES[order.state] ?? 'quiet'}>{UI.state[order.state]}</Badge>
        <span className="font-semibold">{label}</span>
        {args && <span className="text-sm text-muted-foreground">{args}</span>}
        {order.attempt > 1 && <Badge tone="quiet">{UI.retried}</Badge>}
        <span className="text-xs text-muted-foreground sm:ml-auto">
          {UI.sentTo(agentName, order.created)}
        </span>
      </div>
      {lines.length > 0 && (
        <ScrollArea label={label} className="max-h-60 rounded-lg bg-muted px-3 py-2 text-sm">
          <ul className="whitespace-pre-wrap">
            {lines.map((line, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its number
              <li key={index}>{line}</li>
            ))}
          </ul>
        </ScrollArea>
      )}
      {order.error && (
        <Notice tone="failed" role="none">
          {UI.error(order.error)}
        </Notice>
      )}
      {order.note && <p className="text-sm text-muted-foreground">{order.note}</p>}
      {onSettle && !isOrderRunning(order) && (
        <div className="flex gap-2">
          {order.state === 'reported' && (
            <Button size="sm" aria-disabled={busy} onClick={() => onSettle('confirmed')}>
              {UI.confirm}
            </Button>
          )}
          <Button size="sm" aria-disabled={busy} onClick={() => onSettle('closed')}>
            {UI.close}
          </Button>
        </div>
      )}
    </li>
  )
}
