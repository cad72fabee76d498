import { classes } from './classes'
import { tooltip } from './tooltip'

type Props = {
  /** Without a label, the words beside the dot say what it means. */
  label?: string
  /** Only the rest of some work goes on. */
  still?: boolean
  className?: string
}

/** Tells that something is at work. */
export const BusyDot = ({ label, still = false, className }: Props) => (
  <span
    {...(label ? { role: 'img', 'aria-label': label, ...tooltip(label) } : { 'aria-hidden': true })}
    className={classes('busy-dot', className)}
    data-still={still || undefined}
  />
)
