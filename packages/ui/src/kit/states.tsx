// Placeholders for missing content: empty, loading, failed. Each fills its container and centres its text.
import type { ReactNode } from 'react'
import { Button } from './button'
import { classes } from './classes'
import { Notice } from './notice'
import { Spinner } from './spinner'
import { KIT_TEXTS } from './texts'

type Props = { className?: string; children: ReactNode }

type EmptyProps = Props & {
  /** The button that creates the first item. */
  action?: ReactNode
}

export const EmptyState = ({ action, className, children }: EmptyProps) => (
  <div className={classes('state', className)}>
    <p>{children}</p>
    {action}
  </div>
)

/** Fades in after a delay, so that a fast response causes no flicker. */
export const LoadingState = ({ className, children = KIT_TEXTS.loading }: Partial<Props>) => (
  <div role="status" className={classes('state state-loading', className)}>
    <Spinner />
    {children}
  </div>
)

type FailedProps = Props & {
  /** The cause, below the message. */
  detail?: string
  onRetry?: () => void
  retryLabel?: string
}

export const FailedState = ({
  detail,
  onRetry,
  retryLabel = KIT_TEXTS.retry,
  className,
  children,
}: FailedProps) => (
  <div role="alert" className={classes('state', className)}>
    <Notice tone="failed" role="none">
      {children}
    </Notice>
    {detail && <p>{detail}</p>}
    {onRetry && <Button onClick={() => onRetry()}>{retryLabel}</Button>}
  </div>
)
