/** The view that a tool server declares for one of its tools. */
export interface ToolUi {
  server: string
  name: string
  /** The address of the view that shows the tool's results. */
  resourceUri: string | null
  /** Who may call the tool: "model" for the agent, "app" for views. */
  visibility: string[]
}

export type ToolMap = ReadonlyMap<string, ToolUi>

/** The tools of a child's connected servers, by full name. */
export interface AppTools {
  /** The `gen` of the child that listed them. */
  gen: number
  at: number
  map: ToolMap
}
