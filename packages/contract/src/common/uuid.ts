const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/

/** Ids become parts of file paths, so an id from outside must have exactly our form. */
export const isUuid = (value: unknown): value is string => typeof value === 'string' && UUID.test(value)
