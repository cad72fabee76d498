import { MenuItem } from '../../kit'

/** A menu row for something that cannot be done here. It can be reached, so that its hint is read. */
export const OffRow = ({ label, hint }: { label: string; hint?: string }) => (
  <MenuItem aria-disabled note={hint} onClick={(event) => event.preventDefault()}>
    {label}
  </MenuItem>
)
