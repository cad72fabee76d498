import { Button, Dialog, Notice } from '../kit'
import { CheckNumber } from '../pairing/check-number'
import type { PairSheet } from './pc-switch'
import { PCS } from './texts'

type Props = { sheet: PairSheet; onRetry: () => void; onCancel: () => void }

/**
 * Shown on the PC that requests a pairing. Only the button cancels it, since a click outside may just bring the window
 * to the front.
 */
export const PairDialog = ({ sheet, onRetry, onCancel }: Props) => (
  <Dialog label={PCS.pairTitle(sheet.pc.name)}>
    <h2 className="text-lg font-semibold">{PCS.pairTitle(sheet.pc.name)}</h2>
    {sheet.phase === 'asking' && <p className="my-8 text-center text-muted-foreground">…</p>}
    {sheet.phase === 'waiting' && (
      <>
        <CheckNumber caption={PCS.pairCode} code={sheet.code} />
        <p className="text-sm text-muted-foreground">{PCS.pairHint}</p>
        <Notice tone="waiting" className="mt-3">
          {PCS.pairWaiting}
        </Notice>
      </>
    )}
    {sheet.phase === 'result' && (
      <Notice tone="failed" className="mt-3">
        {sheet.text}
      </Notice>
    )}
    <div className="mt-5 flex justify-end gap-2">
      {sheet.phase === 'result' && (
        <Button variant="primary" size="lg" onClick={onRetry}>
          {PCS.retry}
        </Button>
      )}
      <Button size="lg" onClick={onCancel}>
        {PCS.cancel}
      </Button>
    </div>
  </Dialog>
)
