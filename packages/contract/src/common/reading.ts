// Readers for data from outside. A field of the wrong type counts as missing.

export type Fields = Record<string, unknown>

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const fields = (value: unknown): Fields => (isRecord(value) ? value : {})

/** The text, unless it is empty. */
export const text = (value: unknown): string | undefined =>
  typeof value === 'string' && value !== '' ? value : undefined

/** The number, unless it is infinite or NaN. */
export const finite = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined

export const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string') : []

/** The records of a list. Other entries become empty records. */
export const records = (value: unknown): Fields[] => (Array.isArray(value) ? value.map(fields) : [])

/** Parses JSON; undefined when it is invalid. Skips the byte-order mark that some Windows programs write. */
export const parseJson = (json: string): unknown => {
  try {
    return JSON.parse(json.replace(/^\uFEFF/, ''))
  } catch {
    return undefined
  }
}
