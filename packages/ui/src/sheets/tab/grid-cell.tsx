import { memo, type ReactNode } from 'react'
import type { CellFormat } from '../file/cell-format'
import { SHEET_COPY } from '../texts'
import type { Column } from './use-grid-view'

interface Props extends Column, Omit<CellFormat, 'num'> {
  name: string
  text: string
  /** The type of its value, such as "number" or "error". */
  kind: string
  selected: boolean
  fresh: boolean
  /** The active cell's input or list. The other cells have none. */
  control: ReactNode
}

/** Longer texts are cut off: the widest column shows fewer characters, and layout would take longer. */
const SHOWN_LENGTH = 400

/** The props are plain values, so that scrolling renders only the cells that come into view. */
export const GridCell = memo(
  ({ col, left, width, name, text, kind, bold, align, fill, selected, fresh, control }: Props) => (
    // biome-ignore lint/a11y/useSemanticElements: the grid is no table
    // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the grid or in the cell's control
    <div
      role="gridcell"
      aria-colindex={col + 2}
      aria-selected={selected}
      data-cell={name}
      data-kind={kind}
      data-bold={bold || undefined}
      data-fill={fill}
      data-fresh={fresh || undefined}
      data-active={control ? true : undefined}
      style={{ left, width, textAlign: align }}
    >
      {text.slice(0, SHOWN_LENGTH)}
      {fresh && <span className="sr-only">{SHEET_COPY.changed}</span>}
      {control}
    </div>
  ),
)
