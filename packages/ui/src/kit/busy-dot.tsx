import { classes } from './classes'
import { tooltip } from './tooltip'

type Props = {
  /** Accessible name and tooltip. Leave it out when text beside the dot says the same. */
  label?: string
  /** Dims the dot and stops its animation, for when only background work remains. */
  still?: boolean
  className?: string
}

/** A dot that marks running work. */
export const BusyDot = ({ label, still = false, className }: Props) => (
  <span
    {...(label ? { role: 'img', 'aria-label': label, ...tooltip(label) } : { 'aria-hidden': true })}
    className={classes('busy-dot', className)}
    data-still={still || undefined}
  />
)
