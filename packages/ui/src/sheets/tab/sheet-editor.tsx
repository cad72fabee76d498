import { type KeyboardEvent, useMemo, useSyncExternalStore } from 'react'
import { computeSheet } from '../file/compute-sheet'
import { followCut } from '../file/follow-cut'
import { formatAt } from '../file/format-at'
import type { SheetFile, TabRecord } from '../file/sheet-file'
import { cellKey } from '../file/tab-queries'
import { SHEET_COPY } from '../texts'
import type { CellStore } from './cell-store'
import { stepOf } from './edit-history'
import { FormulaBar } from './formula-bar'
import { formatsPasted } from './pasted-cells'
import { SheetGrid } from './sheet-grid'
import { TabStrip } from './tab-strip'
import type { Sheets } from './use-sheets'

interface Props {
  sheets: Sheets
  /** The file's name. */
  name: string
  sheet: SheetFile
  tab: TabRecord
  cells: CellStore
  onAsk?: (text: string) => void
}

export const SheetEditor = ({ sheets: { marks, applyStep }, name, sheet, tab, cells, onAsk }: Props) => {
  const values = useMemo(() => computeSheet(sheet), [sheet])
  const fresh = useSyncExternalStore(marks.subscribe, () => marks.of(name))
  const { range } = cells

  /**
   * Undoes or redoes an edit of the sheet. While a cell is being edited, the browser's own undo applies to its text.
   */
  const undoOrRedo = (event: KeyboardEvent) => {
    const wanted = cells.edit ? undefined : stepOf(event)
    if (!wanted) return
    event.preventDefault()
    const op = applyStep(name, wanted)
    if (op) cells.showChange(op)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys and presses of all controls inside
    <div className="contents" onKeyDown={undoOrRedo}>
      <FormulaBar
        cells={cells}
        format={formatAt(tab, cells.selection.active)}
        onFormat={(format) => cells.apply({ op: 'format', tab: tab.name, range, format })}
        onAsk={onAsk && (() => onAsk(SHEET_COPY.askText(name, tab.name, range)))}
      />
      <SheetGrid
        tab={tab}
        valueAt={values.get(tab.name)}
        cells={cells}
        fresh={fresh}
        onCellPress={(ref) => marks.clear(name, cellKey(tab.name, ref))}
        onPaste={(pasted, move, before) => {
          const from = sheet.tabs.find(({ name }) => name === before?.name)
          cells.apply({
            op: 'put',
            tab: tab.name,
            cells: pasted.map(([ref, value]) => [ref, value]),
            formats: formatsPasted(tab, pasted, move?.tabs ? undefined : move),
            follow: move && from && followCut(sheet.tabs, from, move, before),
          })
        }}
      />
      <TabStrip
        tabs={sheet.tabs}
        current={tab.name}
        fresh={fresh}
        onSelect={(name) => cells.openTab(name)}
        onAdd={() => cells.apply({ op: 'addTab', name: '' })}
      />
    </div>
  )
}
