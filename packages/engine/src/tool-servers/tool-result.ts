import { toolText } from './tool-server'

export type ToolResult = ReturnType<typeof toolText>

export const refused = (text: string): ToolResult => toolText(text, true)

/** A result with one item for each part. Objects are written as JSON. */
export const toolTexts = (...parts: (string | object)[]): ToolResult => ({
  content: parts.flatMap((part) => toolText(typeof part === 'string' ? part : JSON.stringify(part)).content),
})
