import { type ComponentProps, useRef } from 'react'
import { classes } from './classes'
import { useFocusWhenEnabled } from './use-focus-when-enabled'

type Props = Omit<ComponentProps<'input'>, 'type' | 'role' | 'ref'>

/** An on/off switch at the end of the line that names it. */
export const Switch = ({ className, children, ...rest }: Props) => {
  const input = useRef<HTMLInputElement>(null)
  useFocusWhenEnabled(input, rest.disabled)
  return (
    <label className={classes('switch', className)}>
      {children}
      {/* biome-ignore lint/a11y/useAriaPropsForRole: a checkbox tells its state by itself */}
      <input {...rest} ref={input} type="checkbox" role="switch" />
    </label>
  )
}
