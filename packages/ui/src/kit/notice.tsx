import FailedIcon from 'lucide-react/icons/circle-alert'
import type { ComponentProps } from 'react'
import { classes } from './classes'
import { CheckIcon, ClockIcon } from './icons'

/** "waiting" means waiting for the person or for something outside. For running work use `LoadingState`. */
export type Tone = 'quiet' | 'waiting' | 'failed' | 'done'

const ICONS = { quiet: undefined, waiting: ClockIcon, failed: FailedIcon, done: CheckIcon }

/** A status line with a colour and an icon. Screen readers announce a failure at once. */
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
