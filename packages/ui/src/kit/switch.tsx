import type { ComponentProps } from 'react'
import { classes } from './classes'

/** An on/off switch at the end of the line that names it. */
export const Switch = ({ className, children, ...rest }: Omit<ComponentProps<'input'>, 'type' | 'role'>) => (
  <label className={classes('switch', className)}>
    {children}
    {/* biome-ignore lint/a11y/useAriaPropsForRole: a checkbox tells its state by itself */}
    <input {...rest} type="checkbox" role="switch" />
  </label>
)
