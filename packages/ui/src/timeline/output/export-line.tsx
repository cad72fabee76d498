import type { ExportView } from '@pelmoria/contract'
import { BusyDot, Notice } from '../../kit'
import { TL } from '../texts'

/** How the export stands. */
export const ExportLine = ({ view }: { view: ExportView }) => {
  const { state, progress, file = '', srt, error = '' } = view
  switch (state) {
    case 'running':
      return (
        <p className="flex items-center gap-2 text-sm text-info tabular-nums">
          <BusyDot />
          {TL.exporting(Math.floor(progress * 100))}
        </p>
      )
    case 'done':
      return (
        <Notice tone="done">
          {TL.exported(file)}
          {srt && TL.exportedSrt(srt)}
        </Notice>
      )
    case 'failed':
      return <Notice tone="failed">{TL.exportFailed(error)}</Notice>
    case 'cancelled':
      return <Notice tone="quiet">{TL.exportCancelled}</Notice>
  }
}
