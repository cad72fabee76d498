import { Button, type ButtonProps } from './button'
import { classes } from './classes'

type Props = Omit<ButtonProps, 'aria-label' | 'loading'> & {
  /** The button's name, which is also its tooltip unless there is another `title`. */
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
