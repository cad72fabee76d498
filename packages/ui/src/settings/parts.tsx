// The building blocks of all sections.
import { type ComponentProps, type ReactNode, useId } from 'react'
import { classes, Switch, surfaceClass } from '../kit'
import { headingId } from './settings-section'

type SectionProps = {
  id: string
  title: string
  lead?: string
  /** Shown at the end of the heading's line. */
  action?: ReactNode
  /** The name by which the guide's tour finds the section. */
  'data-guide'?: string
  children?: ReactNode
}

/** A card of the settings. Its children are stacked vertically. */
export const Section = ({ id, title, lead, action, children, ...rest }: SectionProps) => (
  <section
    {...rest}
    id={id}
    aria-labelledby={headingId(id)}
    className={surfaceClass('flex flex-col gap-4 p-6')}
  >
    <header className="flex flex-col gap-1">
      <div className="flex h-6 items-center justify-between gap-3">
        <h2 id={headingId(id)} tabIndex={-1} className="scroll-mt-8.5 text-lg font-semibold outline-none">
          {title}
        </h2>
        {action}
      </div>
      {lead && <p className="text-sm text-muted-foreground">{lead}</p>}
    </header>
    {children}
  </section>
)

/** A part of a section, with its own heading. */
export const Group = ({ title, lead, children }: { title: string; lead?: string; children: ReactNode }) => (
  <div className="flex flex-col gap-2 pt-1">
    <div>
      <h3 className="text-sm font-semibold">{title}</h3>
      {lead && <p className="mt-0.5 text-sm text-muted-foreground">{lead}</p>}
    </div>
    {children}
  </div>
)

/** A framed list of `Row`s and `SwitchRow`s. */
export const Rows = ({ className, ...rest }: ComponentProps<'ul'>) => (
  <ul {...rest} className={classes('divide-y overflow-hidden rounded-xl border', className)} />
)

type RowProps = Omit<ComponentProps<'li'>, 'title'> & {
  name: ReactNode
  /** The second line. */
  note?: ReactNode
  /** The buttons at the row's end. */
  actions?: ReactNode
}

/** One item of `Rows`. The children are below the row, at full width. */
export const Row = ({ name, note, actions, className, children, ...rest }: RowProps) => (
  <li {...rest} className={classes('flex flex-col gap-2 px-4 py-3 text-sm', className)}>
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
      <div className="min-w-0 flex-1 basis-40 wrap-anywhere">
        <div className="flex flex-wrap items-center gap-x-2 font-medium">{name}</div>
        {note && <div className="text-muted-foreground">{note}</div>}
      </div>
      {actions && <div className="flex flex-wrap items-center gap-2">{actions}</div>}
    </div>
    {children}
  </li>
)

type SwitchRowProps = {
  label: string
  /** The switch's name for assistive technology, where the label alone would be ambiguous. */
  name?: string
  note?: string
  on: boolean
  disabled?: boolean
  onChange: (on: boolean) => void
}

/** An item of `Rows` with one switch. The whole row can be clicked. */
export const SwitchRow = ({ label, name = label, note, on, disabled, onChange }: SwitchRowProps) => {
  const noteId = useId()
  return (
    <li>
      <Switch
        aria-label={name}
        aria-describedby={note ? noteId : undefined}
        checked={on}
        disabled={disabled}
        onChange={({ target }) => onChange(target.checked)}
        className="gap-6 px-4 py-3"
      >
        <span className="min-w-0">
          <span className={classes('block font-medium', disabled && 'text-muted-foreground')}>{label}</span>
          {note && (
            <span id={noteId} className="block text-muted-foreground">
              {note}
            </span>
          )}
        </span>
      </Switch>
    </li>
  )
}

/** Shown instead of `Rows` when there are no items. */
export const NoRows = ({ children }: { children: ReactNode }) => (
  <p className="rounded-xl bg-muted px-4 py-3 text-sm text-muted-foreground">{children}</p>
)

/** The small print of a section. */
export const Footnote = ({ children }: { children: ReactNode }) => (
  <p className="text-xs leading-4.5 text-muted-foreground">{children}</p>
)
