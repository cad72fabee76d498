import { Button, Spinner } from '../../kit'
import { WEB_EXPORT_COPY as COPY } from './texts'

type Props = { done: number; total: number; onCancel: () => void }

/** Floats near the bottom of its positioned parent. */
export const ExportBand = ({ done, total, onCancel }: Props) => (
  <div
    role="status"
    className="absolute bottom-16 left-1/2 z-20 flex -translate-x-1/2 items-center gap-2 rounded-full border border-border bg-background py-1 pr-1 pl-4 text-sm whitespace-nowrap tabular-nums shadow-float"
  >
    <Spinner />
    {COPY.progress(done, total)}
    <Button size="sm" onClick={onCancel}>
      {COPY.cancel}
    </Button>
  </div>
)
