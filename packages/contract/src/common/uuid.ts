const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/

/** Ids become parts of paths, so one that comes from outside must have exactly the form in which they are made. */
export const isUuid = (value: unknown): value is string => typeof value === 'string' && UUID.test(value)
