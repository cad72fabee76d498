/** What a tool server declares about one of its tools: the view for its results, and who may call it. */
export interface ToolUi {
  server: string
  name: string
  /** The address of the view; null for a tool without one. */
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
