/** For date fields. Without a last day the year takes six digits, so a date typed in one go would end up in it. */
export const dateField = { type: 'date', max: '9999-12-31' } as const
