import type { SelectionItem } from '@pelmoria/contract'
import { Button, fieldClass } from '../../kit'
import { Note, NumField, Row } from './controls'
import {
  ALIGN_KINDS,
  alignEdits,
  boxAround,
  distributeEdits,
  fmt,
  moveEdits,
  type SelectionChange,
  styleEdits,
} from './edit-builders'
import { PROPS_COPY } from './texts'

export type AlignTo = 'slide' | 'selection'

interface Props {
  items: readonly SelectionItem[]
  slide: { w: number; h: number }
  busy: boolean
  alignTo: AlignTo
  onAlignTo(to: AlignTo): void
  onChange(change: SelectionChange): void
}

export const LayoutProps = ({ items, slide, busy, alignTo, onAlignTo, onChange }: Props) => {
  const box = boxAround(items)
  const only = items.length === 1 ? items[0] : undefined
  const tooFewToDistribute = items.length < 3
  /** Sets the drawn size. The style's own width or height may be smaller, for example by the padding. */
  const resize = (property: 'width' | 'height', excess: 'dw' | 'dh', drawn: number) =>
    onChange((items) =>
      items.flatMap((item) => styleEdits([item], { [property]: `${fmt(drawn - item[excess], 1, 9999)}px` })),
    )

  return (
    <>
      <Row label={PROPS_COPY.box}>
        <div className="grid grid-cols-2 gap-2">
          <NumField
            label="X"
            value={box.x}
            items={items}
            busy={busy}
            onCommit={(n) => onChange((items) => moveEdits(items, n - boxAround(items).x, 0))}
          />
          <NumField
            label="Y"
            value={box.y}
            items={items}
            busy={busy}
            onCommit={(n) => onChange((items) => moveEdits(items, 0, n - boxAround(items).y))}
          />
          <NumField
            label="W"
            value={box.w}
            disabled={!only}
            items={items}
            busy={busy}
            onCommit={(n) => resize('width', 'dw', n)}
          />
          <NumField
            label="H"
            value={box.h}
            disabled={!only}
            items={items}
            busy={busy}
            onCommit={(n) => resize('height', 'dh', n)}
          />
        </div>
      </Row>
      <Row label={PROPS_COPY.alignTo}>
        <select
          aria-label={PROPS_COPY.alignTo}
          value={only ? 'slide' : alignTo}
          onChange={({ target }) => onAlignTo(target.value as AlignTo)}
          className={fieldClass()}
        >
          <option value="slide">{PROPS_COPY.toSlide}</option>
          <option value="selection" disabled={only !== undefined}>
            {PROPS_COPY.toSelection}
          </option>
        </select>
        <div className="grid grid-cols-3 gap-1">
          {ALIGN_KINDS.map((kind) => (
            <Button
              key={kind}
              size="sm"
              className="px-0"
              onClick={() => onChange((items) => alignEdits(items, kind, alignTo, slide))}
            >
              {PROPS_COPY.alignKinds[kind]}
            </Button>
          ))}
        </div>
      </Row>
      <Row label={PROPS_COPY.distribute}>
        <div className="grid grid-cols-2 gap-1">
          {(['x', 'y'] as const).map((axis) => (
            <Button
              key={axis}
              size="sm"
              disabled={tooFewToDistribute}
              title={tooFewToDistribute ? PROPS_COPY.distributeHint : undefined}
              onClick={() => onChange((items) => distributeEdits(items, axis))}
            >
              {PROPS_COPY.distributeOn[axis]}
            </Button>
          ))}
        </div>
        {tooFewToDistribute && <Note>{PROPS_COPY.distributeHint}</Note>}
      </Row>
    </>
  )
}
