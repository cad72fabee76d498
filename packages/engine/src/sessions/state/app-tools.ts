/** What the view of a tool server means for one of its tools. */
export interface ToolUi {
  server: string
  name: string
  /** The view that shows the tool's results. */
  resourceUri: string | null
  /** Who may call it: the agent, the views. */
  visibility: string[]
}

export type ToolMap = ReadonlyMap<string, ToolUi>

/** The tools of a child's connected servers by their full names, as it told them. */
export interface AppTools {
  /** The `gen` of that child. */
  gen: number
  at: number
  map: ToolMap
}
