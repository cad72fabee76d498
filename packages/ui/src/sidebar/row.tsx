import type { ComponentProps } from 'react'
import { classes, tooltip } from '../kit'

/** A line of the sidebar: its main button, then `RowTool`s. */
export const Row = ({ children, ...rest }: ComponentProps<'div'>) => (
  <div {...rest} className="pill-row group/row">
    <div className="relative flex items-center rounded-lg pr-1 has-[[aria-current]]:bg-selected">
      {children}
    </div>
  </div>
)

type MainProps = ComponentProps<'button'> & { current?: boolean }

export const RowMain = ({ current, className, ...rest }: MainProps) => (
  <button
    type="button"
    aria-current={current ? 'page' : undefined}
    {...rest}
    className={classes(
      'flex h-8 min-w-0 flex-1 items-center gap-2 rounded-lg pr-2 text-left text-sm',
      className,
    )}
  />
)

type ToolProps = ComponentProps<'button'> & {
  label: string
  /** Hides a pressed tool like the others, since the row itself shows that state. */
  quiet?: boolean
}

/**
 * Visible only while the row is hovered or has the keyboard's focus, while the tool is pressed or has `data-shown`, and
 * always on touch screens.
 */
export const RowTool = ({ label, quiet, ...rest }: ToolProps) => (
  <button
    type="button"
    aria-label={label}
    {...tooltip(label)}
    {...rest}
    className={classes(
      'grid h-6 w-0 place-items-center overflow-hidden rounded-lg text-muted-foreground group-hover/row:w-6 group-has-focus-visible/row:w-6 hover:text-foreground data-shown:w-6 pointer-coarse:w-6',
      !quiet && 'aria-pressed:w-6',
    )}
  />
)
