/** Joins class texts, leaving out what is absent: `classes('row', open && 'bg-muted')`. */
export const classes = (...names: (string | false | null | undefined)[]) => names.filter(Boolean).join(' ')
