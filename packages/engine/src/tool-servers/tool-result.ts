import { toolText } from './tool-server'

export type ToolResult = ReturnType<typeof toolText>

export const refused = (text: string): ToolResult => toolText(text, true)

/** One item for each part; a record is written as JSON. */
export const toolTexts = (...parts: (string | object)[]): ToolResult => ({
  content: parts.flatMap((part) => toolText(typeof part === 'string' ? part : JSON.stringify(part)).content),
})
