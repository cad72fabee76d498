/** A node of parsed Markdown, as far as our plugins read it. */
export interface Node {
  type: string
  value?: string
  url?: string
  children?: Node[]
  /** Whether a list is numbered. */
  ordered?: boolean | null
  start?: number | null
  /** Attributes of the rendered element. */
  data?: { hProperties: Record<string, unknown> }
  position?: { start: { offset?: number }; end: { offset?: number } }
}

export const text = (value: string): Node => ({ type: 'text', value })
