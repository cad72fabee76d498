/** More would leave none of them room to be read. */
const MOST_OPEN = 3

/** The open tabs after a press on the button of one. The oldest goes when there are too many. */
export const toggleTool = (open: readonly string[], id: string) =>
  open.includes(id) ? open.filter((other) => other !== id) : [...open, id].slice(-MOST_OPEN)
