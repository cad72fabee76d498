import type { ComponentProps, KeyboardEvent, MouseEvent, ReactNode } from 'react'
import { classes } from './classes'
import { CheckIcon } from './icons'
import { Popover, type Popup } from './popover'

type MenuProps = { popup: Popup; label: string; className?: string; children: ReactNode }

/** A menu of `MenuItem`s. A picked item closes it, unless its click handler prevents the default. */
export const Menu = ({ popup, className, ...rest }: MenuProps) => {
  const closeOnPick = (event: MouseEvent) => {
    const item = (event.target as Element).closest(ITEM)
    if (item && !event.defaultPrevented) popup.close()
  }
  const keyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Tab') popup.close()
    else moveFocus(event)
  }
  return (
    <Popover
      {...rest}
      popup={popup}
      className={classes('menu', className)}
      onClick={closeOnPick}
      onKeyDown={keyDown}
    />
  )
}

const ITEM = '[role^="menuitem"]:not([disabled])'

const moveFocus = (event: KeyboardEvent<HTMLElement>) => {
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>(ITEM)]
  const at = items.indexOf(document.activeElement as HTMLElement)
  const next = { ArrowDown: at + 1, ArrowUp: at < 0 ? -1 : at - 1, Home: 0, End: -1 }[event.key]
  if (next === undefined) return
  event.preventDefault()
  items.at(next % items.length)?.focus()
}

type MenuItemProps = ComponentProps<'button'> & {
  icon?: ReactNode
  /** A second, quieter line. */
  note?: ReactNode
  /** Makes the item a radio item, with a check mark when true. */
  checked?: boolean
}

export const MenuItem = ({ icon, note, checked, className, children, ...rest }: MenuItemProps) => (
  <button
    type="button"
    {...(checked === undefined ? { role: 'menuitem' } : { role: 'menuitemradio', 'aria-checked': checked })}
    {...rest}
    className={classes('menu-item', className)}
  >
    {icon}
    <span className="menu-item-text">
      {children}
      {note && <small>{note}</small>}
    </span>
    {checked && <CheckIcon size={14} />}
  </button>
)
