/** The application's tool servers that a person can switch off for a project or for the assistant. */
export const PROJECT_TOOL_IDS = ['browser', 'ui', 'google', 'terminal', 'desktop', 'image', 'tax'] as const
export type ProjectToolId = (typeof PROJECT_TOOL_IDS)[number]

export interface ToolSwitch {
  id: ProjectToolId
  on: boolean
  /** The tool exists on this PC, whether it is enabled or not. */
  available: boolean
}
