import { classes } from './classes'

/** The look of a text field, for inputs, text areas and selects. */
export const fieldClass = (extra?: string) => classes('field', extra)

/** The look of a check box or radio button. */
export const tickClass = (extra?: string) => classes('tick', extra)

/** The look of screens and panels on the window's background. */
export const surfaceClass = (extra?: string) => classes('surface', extra)

/** The translucent look of things that float over content. */
export const glassClass = (extra?: string) => classes('glass', extra)
