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

export const firstLine = (text: string): string => text.split(/\r\n|[\r\n]/, 1)[0] ?? ''
