/** An agent's input as a record; anything else has no fields. */
export const fieldsOf = (input: unknown): Record<string, unknown> =>
  typeof input === 'object' && input !== null && !Array.isArray(input)
    ? (input as Record<string, unknown>)
    : {}

/** A field of the input if it is text, else the empty text. */
export const textField = (input: unknown, field: string): string => {
  const value = fieldsOf(input)[field]
  return typeof value === 'string' ? value : ''
}

/** The file that a writing tool changes. */
export const writtenPath = (input: unknown): string =>
  textField(input, 'file_path') || textField(input, 'notebook_path')

/** The beginning of a text, without half a character at the end. */
export const cut = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')

/** As `cut`, with a sign that something is missing. */
export const clip = (text: string, length: number): string =>
  text.length <= length ? text : `${cut(text, length)}…`

export const oneLine = (text: string): string => text.replace(/\s+/g, ' ')

export const firstLine = (text: string): string => text.split(/\r\n|[\r\n]/, 1)[0] ?? ''
