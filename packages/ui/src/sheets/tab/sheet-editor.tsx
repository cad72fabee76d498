import { type KeyboardEvent, useMemo, useSyncExternalStore } from 'react'
import { computeSheet } from '../file/compute-sheet'
import { followCut } from '../file/follow-cut'
import { formatAt } from '../file/format-at'
import type { SheetFile, TabRecord } from '../file/sheet-file'
import type { SheetOp } from '../file/sheet-op'
import { cellKey } from '../file/tab-queries'
import { SHEET_COPY } from '../texts'
import { type Step, stepOf } from './edit-history'
import { FormulaBar } from './formula-bar'
import type { FreshMarks } from './fresh-marks'
import { formatsPasted } from './pasted-cells'
import { SheetGrid } from './sheet-grid'
import { TabStrip } from './tab-strip'
import type { CellEditing } from './use-cell-edit'
import { type Selection, useCursor } from './use-cursor'

interface Props {
  /** The file's. */
  name: string
  sheet: SheetFile
  tab: TabRecord
  marks: FreshMarks
  selection: Selection
  editing: CellEditing
  onSelect: (selection: Selection) => void
  onTab: (name: string) => void
  onOp: (op: SheetOp) => void
  onStep: (step: Step) => void
  onAsk?: (text: string) => void
}

export const SheetEditor = ({
  name,
  sheet,
  tab,
  marks,
  selection,
  editing,
  onSelect,
  onTab,
  onOp,
  onStep,
  onAsk,
}: Props) => {
  const values = useMemo(() => computeSheet(sheet), [sheet])
  const fresh = useSyncExternalStore(marks.subscribe, () => marks.of(name))
  const cursor = useCursor(name, tab, selection, onSelect, editing)
  const { range } = cursor

  /** An open edit has steps of its own. */
  const step = (event: KeyboardEvent) => {
    const wanted = cursor.edit ? undefined : stepOf(event)
    if (!wanted) return
    event.preventDefault()
    onStep(wanted)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys and presses of all controls inside
    <div className="contents" onKeyDown={step}>
      <FormulaBar
        cursor={cursor}
        format={formatAt(tab, cursor.active)}
        onFormat={(format) => onOp({ op: 'format', tab: tab.name, range, format })}
        onAsk={onAsk && (() => onAsk(SHEET_COPY.askText(name, tab.name, range)))}
      />
      <SheetGrid
        tab={tab}
        valueAt={values.get(tab.name)}
        cursor={cursor}
        fresh={fresh}
        onSeen={(ref) => marks.clear(name, cellKey(tab.name, ref))}
        onSet={(value) => onOp({ op: 'set', tab: tab.name, ref: cursor.ref, value, seen: tab })}
        onPut={(cells) => onOp({ op: 'put', tab: tab.name, cells })}
        onPaste={(cells, move, before) => {
          const from = sheet.tabs.find(({ name }) => name === before?.name)
          onOp({
            op: 'put',
            tab: tab.name,
            cells: cells.map(([ref, value]) => [ref, value]),
            formats: formatsPasted(tab, cells, move?.tabs ? undefined : move),
            follow: move && from && followCut(sheet.tabs, from, move, before),
          })
        }}
      />
      <TabStrip
        tabs={sheet.tabs}
        current={tab.name}
        fresh={fresh}
        onSelect={onTab}
        onAdd={() => onOp({ op: 'addTab', name: '' })}
      />
    </div>
  )
}
