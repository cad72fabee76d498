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
    <Glyph icon={Icon} auto={auto} />
  </Button>
)

type MarkProps = Look & {
  label: string
  hint: string
  /** For the icon without its badge. */
  className?: string
}

/** A mode that can no longer be changed. */
export const ModeMark = ({ icon: Icon, auto, lit, label, hint, className }: MarkProps) => (
  <span
    role="img"
    aria-label={label}
    title={hint}
    className={classes(
      'grid size-9 shrink-0 place-items-center rounded-full border border-transparent',
      ROUND,
      lit ? LIT : 'text-muted-foreground',
    )}
  >
    <Glyph icon={Icon} auto={auto} className={className} />
  </span>
)

const Glyph = ({ icon: Icon, auto, className }: Pick<MarkProps, 'icon' | 'auto' | 'className'>) => (
  <>
    <span className={classes('grid place-items-center', auto && '-translate-0.5', className)}>
      <Icon size={18} />
    </span>
    {auto && <AutoBadge />}
  </>
)

const AutoBadge = () => (
  <span
    aria-hidden="true"
    className="absolute right-0 bottom-0 grid size-3.5 place-items-center rounded-full bg-background text-xs leading-none font-semibold"
  >
    A
  </span>
)
