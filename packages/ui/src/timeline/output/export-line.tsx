import type { DesktopShell, ExportView } from '@pelmoria/contract'
import { BusyDot, Button, Notice } from '../../kit'
import { TL } from '../texts'

/** The progress or the outcome of the export. */
export const ExportLine = ({ view, shell }: { view: ExportView; shell?: DesktopShell }) => {
  const { state, progress, file = '', srt, path, error = '' } = view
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
        <div className="flex flex-wrap items-center gap-x-2">
          <Notice tone="done" className="wrap-anywhere">
            {TL.exported(file)}
            {srt && TL.exportedSrt(srt)}
          </Notice>
          {shell && path && (
            <Button variant="ghost" size="sm" onClick={() => shell.showInFolder(path)}>
              {TL.showInFolder}
            </Button>
          )}
        </div>
      )
    case 'failed':
      return <Notice tone="failed">{TL.exportFailed(error)}</Notice>
    case 'cancelled':
      return <Notice tone="quiet">{TL.exportCancelled}</Notice>
  }
}
