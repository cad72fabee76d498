import { olderPc } from '../../client/older-pc'
import { Notice } from '../../kit'
import type { ImageState } from '../list/image-list'
import { credits, usd } from '../money'
import { IMG } from '../texts'
import type { GraphDesk } from './graph-desk'
import type { ShownWork } from './shown-work'
import type { Quote } from './use-quote'

interface Props {
  desk: GraphDesk
  shown: ShownWork
  quote: Quote | undefined
  work: ImageState
}

/** What stands under the toolbar: what is spent, what keeps the graph from running, and how the last action went. */
export const StatusLines = ({ desk, shown: { entry, graph }, quote, work }: Props) => {
  const { spend, available, error } = work
  return (
    <>
      <div className="text-xs text-muted-foreground tabular-nums">
        {quote?.creditUsd ? (
          <p>
            {IMG.credit(credits(quote.creditUsd))}
            {typeof quote.balanceUsd === 'number' && IMG.creditLeft(credits(quote.balanceUsd))}
          </p>
        ) : null}
        {spend && (
          <p>
            {IMG.spend(
              usd(spend.todayUsd),
              usd(spend.dailyCapUsd),
              usd(spend.conversationUsd),
              usd(spend.conversationCapUsd),
            )}
          </p>
        )}
      </div>
      {quote?.overCap && <Notice tone="waiting">{IMG.overCap[quote.overCap]}</Notice>}
      {quote && quote.missingKeys.length > 0 && (
        <Notice tone="waiting">{IMG.missingKeys(quote.missingKeys.join(', '))}</Notice>
      )}
      {!available && <Notice tone="failed">{olderPc(error) ? IMG.oldPc : (error as Error).message}</Notice>}
      {!graph && entry?.error && <Notice tone="failed">{IMG.badGraph(entry.error)}</Notice>}
      <DeskNote desk={desk} />
    </>
  )
}

/** How the last action went. */
export const DeskNote = ({ desk }: { desk: GraphDesk }) => {
  const { note } = desk.state
  return (
    <div role="status" className="empty:hidden">
      {note && (
        <Notice role="none" tone={note.tone}>
          {note.text}
        </Notice>
      )}
    </div>
  )
}
