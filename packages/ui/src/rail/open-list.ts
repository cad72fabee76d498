import type { RailTab } from './rail-tab'

type Tool = Pick<RailTab, 'id' | 'layout'> & {
  /**
   * Keeps the chat in front where the rail would cover it: the tab opened by itself, or the person went back to the
   * chat.
   */
  behind?: boolean
  /** The person has not opened the tab yet, so nothing may cover what it shows. */
  byItself?: boolean
  focus?: string
}

/** The open tabs from top to bottom. A tab that is not offered at the moment keeps its place. */
export type OpenList = readonly Tool[]

/** With more, each tab would be too small to read. */
const MAX_OPEN = 3

const isAtBottom = ({ layout }: Tool) => layout === 'bottom'

/**
 * Adds a tab, or updates it if it is open. When there are too many, the oldest one closes, except the tab at the bottom
 * and the one with the id `inUse`.
 */
export const withTool = (open: OpenList, tool: Tool, inUse?: string): OpenList => {
  const before = open.find(({ id }) => id === tool.id)
  if (before) {
    const { behind, byItself, focus = before.focus } = tool
    // A tab that opens by itself again stays where it is, in front of the chat or behind it.
    if (behind && focus === before.focus) return open
    const updated = {
      ...before,
      behind: behind && before.behind,
      byItself: byItself && before.byItself,
      focus,
    }
    return open.map((one) => (one === before ? updated : one))
  }
  const unordered = [...open, tool]
  const all = [...unordered.filter((one) => !isAtBottom(one)), ...unordered.filter(isAtBottom)]
  const oldest = all.find(({ id }) => id !== inUse)
  return all.length > MAX_OPEN ? all.filter((one) => one !== oldest) : all
}

export const withoutTool = (open: OpenList, tool: Tool): OpenList => open.filter(({ id }) => id !== tool.id)

/** Brings the chat to the front where the rail covers it. */
export const allBehind = (open: OpenList): OpenList => open.map((tool) => ({ ...tool, behind: true }))

export const hasWideTool = (open: OpenList): boolean => open.some(({ layout }) => layout !== undefined)
