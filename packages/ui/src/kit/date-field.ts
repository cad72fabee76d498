/**
 * For date fields. Without a last day the year takes six digits, so a date typed in one go would end up in it. A year typed
 * with two digits is that of the first century, and thus no valid entry.
 */
export const dateField = { type: 'date', min: '1900-01-01', max: '9999-12-31' } as const
