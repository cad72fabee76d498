/*
 * Shows the text style that the selected elements have in common and turns each input into a style
 * edit for all of them. Values are read from the computed styles in `items`, while the theme chips
 * compare the inline styles, where a `var()` is still visible. Edits leave through `onChange` as
 * functions that receive the elements, and nothing is stored here, so the controls change once new
 * `items` arrive.
 */
import type { SelectionItem, StyleEdit } from '@pelmoria/contract'
import { Button, fieldClass } from '../../kit'
import type { ThemeVar, ThemeVars } from '../source'
import { Note, NumField, Row, VarChip } from './controls'
import { fmt, rounded, type SelectionChange, shared, styleEdits } from './edit-builders'
import { PROPS_COPY } from './texts'

/**
 * Strings, because they are compared with the computed `fontWeight` and sent unchanged as the
 * `font-weight` value.
 */
const WEIGHTS = ['300', '400', '500', '600', '700', '800', '900']
const ALIGNS = ['left', 'center', 'right', 'justify'] as const

/** A computed length as a multiple of the font size. Undefined for keywords such as "normal". */
const perFontSize = (length: string, fontSize: number, decimals: number) => {
  // `parseFloat` drops the unit: "60px" at a font size of 40 gives 1.5. "normal" gives NaN, and a
  // font size of 0 gives NaN or an infinity.
  const ratio = Number.parseFloat(length) / fontSize
  return Number.isFinite(ratio) ? rounded(ratio, decimals) : undefined
}

/**
 * A mixed selection counts as not italic, so the first click makes all of it italic and the second
 * makes all of it normal.
 */
const isItalic = (items: readonly SelectionItem[]) => items.every(({ style }) => style.fontStyle === 'italic')

interface Props {
  items: readonly SelectionItem[]
  vars: ThemeVars
  busy: boolean
  onChange(change: SelectionChange): void
}

/**
 * The parent renders this with at least one item. With none, the `every` checks would hold and
 * show italic and each chip as active.
 */
export const TextProps = ({ items, vars, busy, onChange }: Props) => {
  const styles = items.map(({ style }) => style)
  // The inner `items` is the one handed to the callback, not the prop, so the edits are built for
  // the elements that `onChange` supplies.
  const set = (style: StyleEdit) => onChange((items) => styleEdits(items, style))
  // An empty string selects the "mixed" option. A weight missing from the list, such as 450, ends
  // there too. Choosing that option sends nothing, since its value is falsy.
  const weight = shared(styles, ({ fontWeight }) => fontWeight) ?? ''
  const italic = isItalic(items)
  // "start" is the initial computed value, so without this mapping untouched text would light up
  // none of the four buttons. It equals left in left-to-right text.
  const align = shared(styles, ({ textAlign }) => (textAlign === 'start' ? 'left' : textAlign))

  // A chip is on when each element has exactly this `var()` inline. An element that merely
  // computes to the same colour or size does not count, and picking writes the reference, so the
  // text keeps following the theme.
  const chips = (property: 'font-size' | 'color', variables: ThemeVar[]) => (
    <div className="flex flex-wrap gap-1">
      {variables.map((variable) => (
        <VarChip
          key={variable.name}
          variable={variable}
          swatch={property === 'color'}
          on={items.every(({ inline }) => inline[property] === `var(${variable.name})`)}
          busy={busy}
          onPick={() => set({ [property]: `var(${variable.name})` })}
        />
      ))}
    </div>
  )

  // Line height and letter spacing are shown relative to the font size and written back as a plain
  // number and in `em`, so they scale with the text. At 40px, a spacing of "-0.8px" shows as
  // -0.02, and "normal" shows as 0.
  return (
    <>
      <Row label={PROPS_COPY.size}>
        {vars.sizes.length > 0 && chips('font-size', vars.sizes)}
        <NumField
          label="px"
          value={shared(styles, ({ fontSize }) => fontSize)}
          items={items}
          busy={busy}
          onCommit={(n) => set({ 'font-size': `${fmt(n, 1, 2000)}px` })}
        />
      </Row>
      <Row label={PROPS_COPY.weight}>
        <div className="flex gap-2">
          <select
            aria-label={PROPS_COPY.weight}
            value={WEIGHTS.includes(weight) ? weight : ''}
            onChange={({ target }) => target.value && set({ 'font-weight': target.value })}
            className={fieldClass()}
          >
            <option value="">{PROPS_COPY.mixed}</option>
            {WEIGHTS.map((one) => (
              <option key={one}>{one}</option>
            ))}
          </select>
          <Button
            variant={italic ? 'primary' : 'secondary'}
            aria-pressed={italic}
            title={PROPS_COPY.italic}
            onClick={() =>
              onChange((items) => styleEdits(items, { 'font-style': isItalic(items) ? 'normal' : 'italic' }))
            }
            className="italic"
          >
            {PROPS_COPY.italic}
          </Button>
        </div>
      </Row>
      <Row label={PROPS_COPY.align}>
        <div className="grid grid-cols-4 gap-1">
          {ALIGNS.map((one) => (
            <Button
              key={one}
              size="sm"
              variant={one === align ? 'primary' : 'secondary'}
              aria-pressed={one === align}
              onClick={() => set({ 'text-align': one })}
              className="px-0"
            >
              {PROPS_COPY.aligns[one]}
            </Button>
          ))}
        </div>
      </Row>
      <div className="grid grid-cols-2 gap-2">
        <Row label={PROPS_COPY.lineHeight}>
          <NumField
            label={PROPS_COPY.lineHeight}
            hideLabel
            step={0.05}
            value={shared(styles, (style) => perFontSize(style.lineHeight, style.fontSize, 2))}
            items={items}
            busy={busy}
            onCommit={(n) => set({ 'line-height': fmt(n, 0, 99) })}
          />
        </Row>
        <Row label={PROPS_COPY.letterSpacing}>
          <NumField
            label={PROPS_COPY.letterSpacing}
            hideLabel
            step={0.01}
            value={shared(styles, (style) => perFontSize(style.letterSpacing, style.fontSize, 3) ?? 0)}
            items={items}
            busy={busy}
            onCommit={(n) => set({ 'letter-spacing': `${fmt(n, -9, 9)}em` })}
          />
        </Row>
      </div>
      <Row label={PROPS_COPY.color} hint={PROPS_COPY.colorHint}>
        {vars.colors.length > 0 ? chips('color', vars.colors) : <Note>{PROPS_COPY.noColors}</Note>}
      </Row>
    </>
  )
}
