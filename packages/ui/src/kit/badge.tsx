import type { ComponentProps } from 'react'
import { classes } from './classes'
import type { Tone } from './notice'

const LOOKS: Record<Tone, string> = {
  quiet: 'bg-muted text-muted-foreground',
  waiting: 'bg-warning/10 text-warning',
  failed: 'bg-danger/10 text-danger',
  done: 'bg-success/10 text-success',
}

/** A short status label beside a name. */
export const Badge = ({ tone, className, ...rest }: ComponentProps<'span'> & { tone: Tone }) => (
  <span
    {...rest}
    className={classes(
      'inline-flex h-5 shrink-0 items-center gap-1 rounded-full px-2 text-xs font-medium',
      LOOKS[tone],
      className,
    )}
  />
)
