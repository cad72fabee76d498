import { MenuItem } from '../../kit'

/** A menu row for an action that is not available here. It stays focusable, so that its hint can be read. */
export const OffRow = ({ label, hint }: { label: string; hint?: string }) => (
  <MenuItem aria-disabled note={hint} onClick={(event) => event.preventDefault()}>
    {label}
  </MenuItem>
)
