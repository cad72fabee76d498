import type { ReactNode } from 'react'
import { classes } from './classes'

/** Says at once what went wrong. */
export const Problem = ({ className, children }: { className?: string; children: ReactNode }) => (
  <p role="alert" className={classes('problem', className)}>
    {children}
  </p>
)
