import type { ComponentProps, ComponentType } from 'react'
import { classes, Hint, IconButton } from '../../kit'

type Look = {
  icon: ComponentType<{ size?: number }>
  /** Adds the badge "A": the AI or the first message decides. */
  auto?: boolean
  lit?: boolean
}

/** The look of a mode that is on. */
export const LIT = 'bg-accent-soft text-accent-text'

type ButtonProps = Look & Omit<ComponentProps<typeof IconButton>, 'title'> & { hint: string }

/** A button that changes a mode of the conversation. */
export const ModeButton = ({ icon, auto, lit, hint, ...rest }: ButtonProps) => (
  <IconButton
    {...rest}
    size="lg"
    title={hint}
    // Unless it is a switch, the button goes to the next of three settings, so each of several quick presses counts.
    data-repeats={rest.role !== 'switch' || undefined}
    className={classes('relative', lit && LIT)}
  >
    <Glyph icon={icon} auto={auto} />
  </IconButton>
)

type MarkProps = Look & {
  label: string
  hint: string
  /** For the icon without its badge. */
  className?: string
}

/** A mode that can no longer be changed. */
export const ModeMark = ({ icon, auto, lit, label, hint, className }: MarkProps) => (
  <Hint
    role="img"
    aria-label={label}
    text={hint}
    className={classes(
      'relative grid size-9 shrink-0 place-items-center rounded-full border border-transparent',
      lit ? LIT : 'text-muted-foreground',
    )}
  >
    <Glyph icon={icon} auto={auto} className={className} />
  </Hint>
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
