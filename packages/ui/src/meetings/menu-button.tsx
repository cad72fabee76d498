/*
 * Shows a button that opens a popup menu of grouped choices; one popup state links the button to
 * the menu.
 */
import { Fragment } from 'react'
import { Button, type ButtonProps, Menu, MenuItem, usePopup } from '../kit'

interface MenuGroup {
  heading?: string
  choices: { label: string; onPick: () => void }[]
}

/**
 * Groups and choices have no ids and are keyed by position. Empty groups are filtered out before
 * numbering, so the first visible group never gets a line above it.
 */
type Props = ButtonProps & { label: string; groups: MenuGroup[] }

/** A button with a short menu. Lines separate its groups; an empty group is left out. */
export const MenuButton = ({ label, groups, ...button }: Props) => {
  const popup = usePopup('menu')
  // The caller's props can override `variant` and `size`, but `popup.button` is spread last, so
  // its props win over the caller's.
  return (
    <>
      <Button variant="ghost" size="sm" {...button} {...popup.button}>
        {label}
      </Button>
      <Menu popup={popup} label={label}>
        {groups
          .filter(({ choices }) => choices.length > 0)
          .map(({ heading, choices }, group) => (
            <Fragment key={String(group)}>
              {group > 0 && <hr />}
              {heading && <div className="px-2.5 py-1 text-xs text-muted-foreground">{heading}</div>}
              {choices.map((choice, place) => (
                <MenuItem key={String(place)} onClick={choice.onPick}>
                  {choice.label}
                </MenuItem>
              ))}
            </Fragment>
          ))}
      </Menu>
    </>
  )
}
