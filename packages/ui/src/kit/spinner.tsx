import { classes } from './classes'

export const Spinner = ({ className }: { className?: string }) => (
  <svg className={classes('spinner', className)} viewBox="0 0 14 14" fill="none" aria-hidden="true">
    <circle cx="7" cy="7" r="6" stroke="currentColor" strokeWidth="2" opacity="0.25" />
    <path d="M7 1a6 6 0 0 1 6 6" stroke="currentColor" strokeWidth="2" strokeLinecap="round" />
  </svg>
)
