import type { ComponentProps } from 'react'
import { classes } from '../kit'

/** A status line between the address bar and the page. */
export const Band = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div
    role="status"
    {...rest}
    className={classes(
      'mx-3 mb-2 flex min-h-10 shrink-0 items-center gap-2 rounded-xl bg-muted py-1 pr-1 pl-3 text-xs',
      className,
    )}
  />
)
