import { fields, text } from '@pelmoria/contract'

/** A text field of the input; empty if it is missing or no text. */
export const textField = (input: unknown, field: string): string => text(fields(input)[field]) ?? ''

/** The file that a writing tool changes. */
export const writtenPath = (input: unknown): string =>
  textField(input, 'file_path') || textField(input, 'notebook_path')

export const firstLine = (text: string): string => text.split(/\r\n|[\r\n]/, 1)[0] ?? ''
