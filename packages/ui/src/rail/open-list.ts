import type { RailTab } from './rail-tab'

type Tool = Pick<RailTab, 'id' | 'layout'> & {
  /** Where the rail lies over the chat, it leaves the chat in sight: the person has not asked for it, or has gone back. */
  behind?: boolean
  focus?: string
}

/** The open tabs from top to bottom. One that is not offered at the moment keeps its place. */
export type OpenList = readonly Tool[]

/** More would leave none of them room to be read. */
const MOST_OPEN = 3

const atBottom = ({ layout }: Tool) => layout === 'bottom'

/**
 * The open tabs with this one among them. When there are too many, the oldest above the bottom tab closes, but not the
 * one with the id `inUse`.
 */
export const withTool = (open: OpenList, tool: Tool, inUse?: string): OpenList => {
  const before = open.find(({ id }) => id === tool.id)
  if (before) {
    const { behind, focus = before.focus } = tool
    if (behind && focus === before.focus) return open
    return open.map((one) => (one === before ? { ...one, behind: behind && one.behind, focus } : one))
  }
  const unordered = [...open, tool]
  const all = [...unordered.filter((one) => !atBottom(one)), ...unordered.filter(atBottom)]
  const oldest = all.find(({ id }) => id !== inUse)
  return all.length > MOST_OPEN ? all.filter((one) => one !== oldest) : all
}

export const withoutTool = (open: OpenList, tool: Tool): OpenList => open.filter(({ id }) => id !== tool.id)

/** Where the rail lies over the chat, this brings the chat into sight. */
export const allBehind = (open: OpenList): OpenList => open.map((tool) => ({ ...tool, behind: true }))

export const hasWideTool = (open: OpenList): boolean => open.some(({ layout }) => layout !== undefined)
