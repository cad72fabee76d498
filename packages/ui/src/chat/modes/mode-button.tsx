import type { ComponentProps, ComponentType } from 'react'
import { Button, classes } from '../../kit'

type Look = {
  icon: ComponentType<{ size?: number }>
  /** Marks the icon as one that the AI or the first message decides. */
  auto?: boolean
  lit?: boolean
}

const ROUND = 'relative w-9 px-0'
/** How a mode looks that is on. */
export const LIT = 'bg-accent-soft text-accent-text'

type ButtonProps = Look & Omit<ComponentProps<typeof Button>, 'title'> & { label: string; hint: string }

/** A mode of the conversation, which a press changes. */
export const ModeButton = ({ icon: Icon, auto, lit, label, hint, ...rest }: ButtonProps) => (
  <Button
    {...rest}
    variant="ghost"
    size="lg"
    className={classes(ROUND, lit && LIT)}
    aria-label={label}
    title={hint}
  >
    <Icon size={18} />
    {auto && <AutoBadge />}
  </Button>
)

type MarkProps = Look & { label: string; hint: string; className?: string }

/** A mode that can no longer be changed. */
export const ModeMark = ({ icon: Icon, auto, lit, label, hint, className }: MarkProps) => (
  <span
    role="img"
    aria-label={label}
    title={hint}
    className={classes(
      'grid size-9 shrink-0 place-items-center rounded-full text-muted-foreground',
      ROUND,
      lit && LIT,
      className,
    )}
  >
    <Icon size={18} />
    {auto && <AutoBadge />}
  </span>
)

const AutoBadge = () => (
  <span
    aria-hidden="true"
    className="absolute right-0.5 bottom-0.5 grid size-3.5 place-items-center rounded-full bg-background text-xs leading-none font-semibold"
  >
    A
  </span>
)
