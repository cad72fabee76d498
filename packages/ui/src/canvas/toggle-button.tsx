import { Button, type ButtonProps } from '../kit'

/** A switch of the toolbar, filled while it is on. */
export const ToggleButton = ({ on, ...rest }: ButtonProps & { on: boolean }) => (
  <Button size="sm" variant={on ? 'primary' : 'ghost'} aria-pressed={on} {...rest} />
)
