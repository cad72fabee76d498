import type { WorkFile } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { Button, DownloadIcon, fieldClass, IconButton, PlusIcon } from '../../kit'
import { WORK_COPY } from '../../work-files/texts'
import { unreadableSheet } from '../file/sheet-file'
import { SHEET_COPY } from '../texts'
import { downloadCsv, downloadXlsx } from './download'
import { type Sheets, titleOf } from './use-sheets'

interface Props {
  sheets: Sheets
  file: WorkFile | undefined
  tabName: string | undefined
  /** Called before another file is shown. */
  onLeave: () => void
  actions: ReactNode
}

export const SheetHeader = ({ sheets, file, tabName, onLeave, actions }: Props) => {
  const sheet = file && sheets.withPendingEdits(file)
  const title = file && sheet ? titleOf(file.name, sheet) : WORK_COPY.sheet
  const create = () => {
    onLeave()
    sheets.create()
  }
  return (
    <header className="@container flex min-h-14 shrink-0 items-center gap-1 pr-3 pl-4">
      <div className="flex min-w-0 flex-1 pr-1">
        {file && sheets.files.length > 1 ? (
          <select
            aria-label={SHEET_COPY.pick}
            value={file.name}
            onChange={(event) => {
              onLeave()
              sheets.pick(event.target.value)
            }}
            className={fieldClass('max-w-64 min-w-0 truncate font-semibold')}
          >
            {sheets.files.map((one) => (
              <option key={one.name} value={one.name}>
                {titleOf(one.name, sheets.read(one))}
              </option>
            ))}
          </select>
        ) : (
          <h2 className="truncate text-sm font-semibold">{title}</h2>
        )}
      </div>
      {sheet && !unreadableSheet(sheet) && (
        <>
          <Download kind={SHEET_COPY.csv} onClick={() => downloadCsv(title, sheet, tabName ?? '')} />
          <Download kind={SHEET_COPY.excel} onClick={() => downloadXlsx(title, sheet)} />
        </>
      )}
      {file && (
        <IconButton label={SHEET_COPY.create} data-opens="sheet" onClick={create}>
          <PlusIcon size={16} />
        </IconButton>
      )}
      {!file && sheets.loaded && sheets.available && (
        <Button size="sm" title={SHEET_COPY.create} data-opens="sheet" onClick={create}>
          {SHEET_COPY.create}
        </Button>
      )}
      {actions}
    </header>
  )
}

const Download = ({ kind, onClick }: { kind: string; onClick: () => void }) => (
  <Button variant="ghost" size="sm" className="px-2" aria-label={SHEET_COPY.download(kind)} onClick={onClick}>
    <DownloadIcon size={14} className="@max-sm:hidden" />
    {kind}
  </Button>
)
