import type { CSSProperties, ReactNode } from 'react'
import { classes } from './classes'

interface Props {
  value: number
  min: number
  max: number
  step: number
  onChange: (value: number) => void
  className?: string
  /** The label before the track. */
  children: ReactNode
}

/** A range slider with its label. */
export const Slider = ({ value, min, max, step, onChange, className, children }: Props) => (
  <label className={classes('slider', className)}>
    <span>{children}</span>
    <input
      type="range"
      min={min}
      max={max}
      step={step}
      value={value}
      onChange={({ target }) => onChange(target.valueAsNumber)}
      style={{ '--chosen': (value - min) / (max - min) } as CSSProperties}
    />
  </label>
)
