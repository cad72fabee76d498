/** More would leave none of them room to be read. */
const MOST_OPEN = 3

/** The open tabs with this one among them. The oldest closes when there are too many. */
export const withTool = (open: readonly string[], id: string) =>
  open.includes(id) ? open : [...open, id].slice(-MOST_OPEN)

/** The open tabs after a press on the button of one. */
export const toggleTool = (open: readonly string[], id: string) =>
  open.includes(id) ? open.filter((other) => other !== id) : withTool(open, id)
