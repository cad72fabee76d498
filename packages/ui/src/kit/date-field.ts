/**
 * Props for date fields. Without `max` the browser accepts years of six digits, so that a date typed in one go ends up
 * in the year. With `min`, a year typed with two digits is invalid: the browser takes it for the first century.
 */
export const dateField = { type: 'date', min: '1900-01-01', max: '9999-12-31' } as const
