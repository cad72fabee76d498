import { toolText } from './tool-server'

export type ToolResult = ReturnType<typeof toolText>

export const toolError = (text: string): ToolResult => toolText(text, true)

/** A result with one text for each part. Objects are written as JSON. */
export const toolTexts = (...parts: (string | object)[]): ToolResult => ({
  content: parts.flatMap((part) => toolText(typeof part === 'string' ? part : JSON.stringify(part)).content),
})
