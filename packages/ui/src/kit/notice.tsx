import FailedIcon from 'lucide-react/icons/circle-alert'
import type { ComponentProps } from 'react'
import { classes } from './classes'
import { CheckIcon, ClockIcon } from './icons'

/** "waiting" is for what waits for the person or for something outside; work under way is a `LoadingState`. */
export type Tone = 'quiet' | 'waiting' | 'failed' | 'done'

const ICONS = { quiet: undefined, waiting: ClockIcon, failed: FailedIcon, done: CheckIcon }

/** A line that tells how something stands, by colour and icon. Assistive technology reads a failure at once. */
export const Notice = ({ tone, className, children, ...rest }: ComponentProps<'div'> & { tone: Tone }) => {
  const Icon = ICONS[tone]
  return (
    <div
      role={tone === 'failed' ? 'alert' : 'status'}
      {...rest}
      data-tone={tone}
      className={classes('notice', className)}
    >
      {Icon && <Icon size={14} />}
      <span>{children}</span>
    </div>
  )
}
