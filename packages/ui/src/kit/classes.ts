/** Joins class names and skips falsy ones: `classes('row', open && 'bg-muted')`. */
export const classes = (...names: (string | false | null | undefined)[]) => names.filter(Boolean).join(' ')
