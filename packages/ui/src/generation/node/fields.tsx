import type { ParamSpec } from '@pelmoria/contract'
import { useState } from 'react'
import { blurOnWheel, fieldClass, Labelled, leavesWindow } from '../../kit'

interface FieldProps<Value> {
  label: string
  value: unknown
  /** An emptied number field gives undefined, an emptied text field an empty text. */
  onChange: (value: Value | undefined) => void
}

const shownText = (value: unknown): string => (value === undefined || value === null ? '' : String(value))

export const TextField = ({ label, value, onChange }: FieldProps<string>) => (
  <Labelled label={label}>
    <input
      value={shownText(value)}
      onChange={({ target }) => onChange(target.value)}
      className={fieldClass()}
    />
  </Labelled>
)

interface TextBoxProps extends FieldProps<string> {
  rows?: number
  /** The accessible name, for a list in which several fields have the same label. */
  fullName?: string
}

export const TextBox = ({ label, value, rows = 4, fullName, onChange }: TextBoxProps) => (
  <Labelled label={label}>
    <textarea
      aria-label={fullName}
      value={shownText(value)}
      rows={rows}
      onChange={({ target }) => onChange(target.value)}
      className={fieldClass('resize-y')}
    />
  </Labelled>
)

interface NumberProps extends FieldProps<number> {
  min: number
  max?: number
  step?: number
}

/** While the person types, the field shows their text, even if it is not a number yet. */
export const NumberField = ({ label, value, onChange, ...limits }: NumberProps) => {
  const [typed, setTyped] = useState<string>()
  return (
    <Labelled label={label}>
      <input
        {...limits}
        {...blurOnWheel}
        type="number"
        value={typed ?? shownText(value)}
        onChange={({ target }) => {
          setTyped(target.value)
          onChange(target.value === '' ? undefined : target.valueAsNumber)
        }}
        onBlur={(event) => leavesWindow(event) || setTyped(undefined)}
        className={fieldClass('tabular-nums')}
      />
    </Labelled>
  )
}

/** A field for a parameter as a model describes it. The engine checks the limits. */
export const ParamField = ({
  label,
  spec,
  value = spec.default,
  onChange,
}: FieldProps<string | number> & { spec: ParamSpec }) =>
  spec.type === 'enum' ? (
    <Labelled label={label}>
      <select
        value={String(value)}
        onChange={({ target }) => onChange(target.value)}
        className={fieldClass()}
      >
        {spec.values.map((one) => (
          <option key={one}>{one}</option>
        ))}
      </select>
    </Labelled>
  ) : (
    <NumberField label={label} value={value} min={spec.min} max={spec.max} onChange={onChange} />
  )
