import { Button, type ButtonProps } from './button'
import { classes } from './classes'

type Props = Omit<ButtonProps, 'aria-label' | 'loading'> & {
  /** Accessible name, and the tooltip unless `title` is given. */
  label: string
}

/** A round button with nothing but an icon. */
export const IconButton = ({ label, variant = 'ghost', title = label, className, ...rest }: Props) => (
  <Button
    {...rest}
    variant={variant}
    aria-label={label}
    title={title}
    className={classes('button-icon', className)}
  />
)
