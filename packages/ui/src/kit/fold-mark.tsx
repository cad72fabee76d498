import { classes } from './classes'
import { ChevronRightIcon } from './icons'

type Props = { open: boolean; size?: number; className?: string }

/** Points down while its section is open. */
export const FoldMark = ({ open, size = 14, className }: Props) => (
  <ChevronRightIcon
    size={size}
    className={classes('shrink-0 transition-transform', open && 'rotate-90', className)}
  />
)
