/** A node of parsed Markdown, as far as our rewrites read it. */
export interface Node {
  type: string
  value?: string
  url?: string
  children?: Node[]
  /** Of a list. */
  ordered?: boolean | null
  start?: number | null
  /** Attributes of the element that is drawn. */
  data?: { hProperties: Record<string, unknown> }
  position?: { start: { offset?: number }; end: { offset?: number } }
}

export const text = (value: string): Node => ({ type: 'text', value })
